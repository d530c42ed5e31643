/*
 * Draws an arrow that rises, bends and points right on the sheet.
 */
import { createErrorPicture } from "./createErrorPicture.tsx";

export const SvgRedirect = createErrorPicture(<path d="M70 92V78a12 12 0 0 1 12-12h44M112 50l16 16-16 16" />);
export default SvgRedirect;
