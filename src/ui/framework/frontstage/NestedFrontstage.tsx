import { CommandItemDef } from "#ui/bars/tools/ItemDef.ts";
import { SvgChevronLeft } from "#ui/kit/icons/icons.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";

export const NestedFrontstage = {
  /** A new button that leads from a nested screen back to the one before. */
  get backToPreviousFrontstageCommand(): CommandItemDef {
    return new CommandItemDef({
      commandId: "backToPreviousFrontstage",
      icon: <SvgChevronLeft />,
      labelKey: `${frameworkTexts.namespace}:commands.backToPreviousFrontstage`,
      execute: InternalFrontstageManager.closeNestedFrontstage,
    });
  },
};
