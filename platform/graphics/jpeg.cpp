/*
 * Turns a part of a bitmap into a JPEG picture with libjpeg and writes it to a stream. The
 * caller's encoder only holds the settings; each picture gets a libjpeg object of its own, which
 * lives for one call. Pixels are expanded to RGB line by line, compressed into a buffer that grows
 * in memory, and written out in one go once the picture is complete.
 */
#include "platform/graphics/draw.h"

#include <algorithm>
#include <jpeglib.h>

struct ugl_jpeg {
    ugl_jpeg_mode mode{1, 100, 0};
};

namespace {

// Not to be copied or moved: libjpeg keeps the addresses of `errors`, `bytes` and `length`.
struct Encoder : jpeg_compress_struct {
    Encoder()
    {
        // Must come before the creation, which already reports its errors through it.
        err = jpeg_std_error(&errors);
        jpeg_create_compress(this);
        jpeg_mem_dest(this, &bytes, &length);
    }
    Encoder(const Encoder&) = delete;
    Encoder& operator=(const Encoder&) = delete;
    ~Encoder()
    {
        jpeg_destroy_compress(this);
        // libjpeg allocates this buffer but leaves freeing it to the caller.
        std::free(bytes);
    }

    jpeg_error_mgr errors;
    unsigned char* bytes = nullptr;
    unsigned long length = 0;
};

void setUp(Encoder& encoder, const ugl_jpeg_mode& mode, int width, int height)
{
    encoder.image_width = static_cast<JDIMENSION>(width);
    encoder.image_height = static_cast<JDIMENSION>(height);
    encoder.input_components = 3;
    encoder.in_color_space = JCS_RGB;
    // Needs the colour space set above, and resets quality, smoothing and sampling, so those
    // follow.
    jpeg_set_defaults(&encoder);
    // Limited while still unsigned: a huge value would become negative in the cast.
    jpeg_set_quality(&encoder, static_cast<int>(std::min(mode.quality, 100u)), TRUE);
    encoder.smoothing_factor = static_cast<int>(std::min(mode.smoothing, 100u));
    // Colours at full resolution: small coloured texts would smear.
    encoder.comp_info[0].h_samp_factor = encoder.comp_info[0].v_samp_factor = 1;
}

}  // namespace

ugl_jpeg* uglJpegInit(ugl_device* device) { return device ? new ugl_jpeg : nullptr; }

void uglJpegDeinit(ugl_jpeg* encoder) { delete encoder; }

int uglJpegModeSet(ugl_jpeg* encoder, const ugl_jpeg_mode* mode)
{
    if (!encoder || !mode)
        return -1;
    encoder->mode = *mode;
    return 0;
}

int uglJpegFromDDB(ugl_jpeg* encoder, ugl_bitmap* bitmap, const ugl_rect* part, FILE* file)
{
    if (!encoder || !bitmap || !part || !file)
        return -1;
    // Edges are inclusive, so columns 10 to 19 make a width of 10. A part wholly outside the
    // bitmap fails before anything is written.
    const ugl_rect area = draw::common(*part, {0, 0, bitmap->width - 1, bitmap->height - 1});
    if (draw::empty(area))
        return -1;
    const int width = area.right - area.left + 1;
    Encoder picture;
    setUp(picture, encoder->mode, width, area.bottom - area.top + 1);
    jpeg_start_compress(&picture, TRUE);
    std::vector<JSAMPLE> line(static_cast<std::size_t>(width) * 3);
    // The mask isn't consulted: transparent pixels are written with the colour they have in
    // memory.
    for (int y = area.top; y <= area.bottom; ++y) {
        for (int x = 0; x < width; ++x)
            std::ranges::copy(draw::partsOf(bitmap->row(y)[area.left + x]), &line[static_cast<std::size_t>(x) * 3]);
        JSAMPROW row = line.data();
        jpeg_write_scanlines(&picture, &row, 1);
    }
    // Only this completes the data and sets `bytes` and `length` to their final values.
    jpeg_finish_compress(&picture);
    // Encoded in memory first: a full disk is then an ordinary short write, not an error inside the encoder.
    return std::fwrite(picture.bytes, 1, picture.length, file) == picture.length && std::fflush(file) == 0 ? 0 : -1;
}
