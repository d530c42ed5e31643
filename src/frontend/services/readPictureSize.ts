/** In pixels. */
export interface PictureSize {
  readonly width: number;
  readonly height: number;
}

/**
 * Returns the size that an encoded picture will have, whatever its type is said to be: browsers go by the bytes too. 0 for
 * a picture whose size can't be found: icons, which are small, and what isn't decoded anyway.
 */
export function readPictureSize(bytes: Uint8Array): PictureSize {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const startsWith = (text: string, at = 0) => text === String.fromCharCode(...bytes.subarray(at, at + text.length));
  try {
    if (startsWith("\x89PNG")) return { width: view.getUint32(16), height: view.getUint32(20) };
    if (startsWith("\xff\xd8")) return readJpegSize(bytes, view);
    if (startsWith("GIF8")) return readGifSize(bytes, view);
    if (startsWith("RIFF") && startsWith("WEBP", 8)) return readWebpSize(bytes, view);
    if (startsWith("BM")) return readBmpSize(view);
    if (startsWith("ftyp", 4)) return readAvifSize(bytes, view);
  } catch {
    // It ends in the middle of its header, so that nothing can be decoded.
  }
  return { width: 0, height: 0 };
}

function readJpegSize(bytes: Uint8Array, view: DataView): PictureSize {
  // Segments of any number and length come before the frame. Decoders skip what lies between them.
  for (let at = bytes.indexOf(0xff, 2); at >= 0 && at + 9 <= bytes.length; at = bytes.indexOf(0xff, at)) {
    const marker = bytes[at + 1];
    if (isFrameMarker(marker)) return { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
    if (marker === 0xff) at++;
    else at += 2 + (hasLength(marker) ? view.getUint16(at + 2) : 0);
  }
  return { width: 0, height: 0 };
}

/** C4, C8 and CC are tables and an extension. */
function isFrameMarker(marker: number): boolean {
  return marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
}

function hasLength(marker: number): boolean {
  return marker > 0x01 && !(marker >= 0xd0 && marker <= 0xd9);
}

/** The first frame may be larger than the screen that the header names. */
function readGifSize(bytes: Uint8Array, view: DataView): PictureSize {
  let [width, height] = [view.getUint16(6, true), view.getUint16(8, true)];
  const flags = bytes[10];
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  // Extensions: two bytes, then blocks with their length in front, of which an empty one is the last.
  while (bytes[at] === 0x21) {
    at += 2;
    while (bytes[at]) at += 1 + bytes[at];
    at++;
  }
  if (bytes[at] === 0x2c) {
    width = Math.max(width, view.getUint16(at + 1, true) + view.getUint16(at + 5, true));
    height = Math.max(height, view.getUint16(at + 3, true) + view.getUint16(at + 7, true));
  }
  return { width, height };
}

function readWebpSize(bytes: Uint8Array, view: DataView): PictureSize {
  const kind = bytes[15];
  if (kind === "X".charCodeAt(0))
    return { width: (view.getUint32(23, true) >>> 8) + 1, height: (view.getUint32(26, true) >>> 8) + 1 };
  if (kind === "L".charCodeAt(0)) {
    const sizes = view.getUint32(21, true);
    return { width: (sizes & 0x3fff) + 1, height: ((sizes >>> 14) & 0x3fff) + 1 };
  }
  return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
}

/** The oldest ones have short numbers. A negative height means that the first row is the topmost. */
function readBmpSize(view: DataView): PictureSize {
  if (view.getUint32(14, true) === 12) return { width: view.getUint16(18, true), height: view.getUint16(20, true) };
  return { width: Math.abs(view.getInt32(18, true)), height: Math.abs(view.getInt32(22, true)) };
}

/** Returns the largest of the sizes that its properties name: the picture may consist of several. */
function readAvifSize(bytes: Uint8Array, view: DataView): PictureSize {
  let size: PictureSize = { width: 0, height: 0 };
  for (let at = bytes.indexOf(0x69); at >= 0 && at + 16 <= bytes.length; at = bytes.indexOf(0x69, at + 1)) {
    if (view.getUint32(at) !== 0x69737065) continue;
    const [width, height] = [view.getUint32(at + 8), view.getUint32(at + 12)];
    if (width * height > size.width * size.height) size = { width, height };
  }
  return size;
}
