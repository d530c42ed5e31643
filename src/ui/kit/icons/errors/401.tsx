/*
 * Draws 401 on the error sheet; loadErrorPicture imports the default export.
 */
import { createErrorPicture, StatusNumber } from "./createErrorPicture.tsx";

export const Svg401 = createErrorPicture(<StatusNumber>401</StatusNumber>);
export default Svg401;
