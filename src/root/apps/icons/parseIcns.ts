export interface IcnsEntry {
  /** Four characters that name the kind of the image. */
  readonly osType: string;
  readonly buffer: Buffer;
}

const headerLength = 8;

/** The images in an ICNS file; with `osTypes` only those of these kinds. */
export function parseIcns(buffer: Buffer, osTypes?: readonly string[]): IcnsEntry[] {
  if (buffer.toString("latin1", 0, 4) !== "icns") throw new Error("The file is not a valid ICNS file");
  const entries: IcnsEntry[] = [];
  for (let offset = headerLength; buffer.length - offset > headerLength; ) {
    const osType = buffer.toString("latin1", offset, offset + 4);
    const length = buffer.readUInt32BE(offset + 4);
    // The rest makes no sense.
    if (length < headerLength) break;
    if (!osTypes || osTypes.includes(osType))
      entries.push({ osType, buffer: buffer.subarray(offset + headerLength, offset + length) });
    offset += length;
  }
  return entries;
}
