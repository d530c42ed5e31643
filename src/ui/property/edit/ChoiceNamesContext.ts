import { createContext } from "react";

/** Whether rows of buttons show the names of their choices instead of icons. */
export const ChoiceNamesContext = createContext(false);
