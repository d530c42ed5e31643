import { createContext } from "react";
import type { ModelContents } from "#product/model/ModelContents.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";

/** What the panels of the workspace share. */
export const OpenModelContext = createContext<ModelContents | undefined>(undefined);
OpenModelContext.displayName = "an open model";

export const useOpenModel = (): ModelContents => useSafeContext(OpenModelContext);
