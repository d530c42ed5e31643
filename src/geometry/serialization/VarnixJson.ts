import { JsonGeometryReader } from "./JsonGeometryReader.ts";
import { JsonGeometryWriter } from "./JsonGeometryWriter.ts";

/** Geometry as JSON: one object for each piece, whose only member says what it is (`GeometryProps`). */
export const VarnixJson = {
  Reader: JsonGeometryReader,
  Writer: JsonGeometryWriter,
} as const;
