import { createContext } from "react";

/** The id of the widget that a component is in; `undefined` outside of widgets. */
export const TabIdContext = createContext<string | undefined>(undefined);
TabIdContext.displayName = "a tab";
