import { ToolAssistance, type ToolAssistanceSection } from "#frontend/services/ToolAssistance.ts";
import { ToolServices } from "./ToolServices.ts";

/** The texts of the tools that come with the library. */
export const coreToolTexts = {
  namespace: "CoreTools",
  /** Before the keys of the core tools' prompts. */
  tools: "CoreTools:tools.",

  translate: (key: string): string => ToolServices.localization.getLocalizedString(`CoreTools:${key}`),

  /** Shows what a tool expects, by the key of its text. */
  outputPromptByKey: (key: string, sections?: readonly ToolAssistanceSection[], icon = ""): void => {
    const main = ToolAssistance.createInstruction(icon, coreToolTexts.translate(key));
    ToolServices.notifications.setToolAssistance(ToolAssistance.createInstructions(main, sections));
  },
} as const;
