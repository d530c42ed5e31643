/*
 * Draws 502 on the error sheet; loadErrorPicture imports the default export.
 */
import { createErrorPicture, StatusNumber } from "./createErrorPicture.tsx";

export const Svg502 = createErrorPicture(<StatusNumber>502</StatusNumber>);
export default Svg502;
