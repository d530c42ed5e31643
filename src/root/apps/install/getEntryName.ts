import type { Entry } from "yauzl";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";

const utf8Flag = 0x800;
/** The number of the field in which some programs write the name once more, in UTF-8. */
const nameField = 0x7075;

/** Returns the path of an archive's file. macOS and others write names in UTF-8 without saying so. */
export function getEntryName({ fileName, fileNameRaw, generalPurposeBitFlag, extraFields }: Entry): string {
  const isKnown = (generalPurposeBitFlag & utf8Flag) !== 0 || extraFields.some(({ id }) => id === nameField);
  return isKnown ? fileName : (utf8ToString(fileNameRaw) ?? fileName);
}
