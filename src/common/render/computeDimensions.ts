export interface TableDimensions {
  /** In texels. */
  readonly width: number;
  readonly height: number;
}

/**
 * The size of a texture that holds a table: one row while it fits, else about square, with no entry on two rows.
 * @param nExtraRgba texels behind the entries, such as colours
 */
export function computeDimensions(
  nEntries: number,
  nRgbaPerEntry: number,
  nExtraRgba: number,
  maxSize: number,
): TableDimensions {
  const texels = Math.ceil(nEntries * nRgbaPerEntry) + nExtraRgba;
  if (texels <= maxSize) return { width: texels, height: 1 };
  const width = Math.min(
    Math.ceil(Math.ceil(Math.sqrt(texels)) / nRgbaPerEntry) * nRgbaPerEntry,
    maxSize - (maxSize % nRgbaPerEntry),
  );
  return { width, height: Math.ceil(texels / width) };
}
