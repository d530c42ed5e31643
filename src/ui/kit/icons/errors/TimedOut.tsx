/*
 * Draws a clock whose ring stops .1 short, since an arc back to its own start draws nothing.
 */
import { createErrorPicture } from "./createErrorPicture.tsx";

export const SvgTimedOut = createErrorPicture(<path d="M100 50a26 26 0 1 1-.1 0M100 62v14l10 7" />);
export default SvgTimedOut;
