/*
 * Draws 500 on the error sheet; loadErrorPicture imports the default export.
 */
import { createErrorPicture, StatusNumber } from "./createErrorPicture.tsx";

export const Svg500 = createErrorPicture(<StatusNumber>500</StatusNumber>);
export default Svg500;
