import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { BackstageAppButton, type BackstageAppButtonProps } from "#ui/bars/backstage/BackstageAppButton.tsx";
import { SvgChevronLeft } from "#ui/kit/icons/icons.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";

export interface NestedFrontstageAppButtonProps extends Pick<BackstageAppButtonProps, "label"> {
  readonly icon?: BackstageAppButtonProps["iconNode"];
  /** Called in place of going back. */
  readonly onClick?: () => void;
}

/** Leads from a nested screen back to the one before. */
export function NestedFrontstageAppButton({
  label,
  icon = <SvgChevronLeft />,
  onClick = goBack,
}: NestedFrontstageAppButtonProps) {
  const { translate } = useTranslation();
  return (
    <BackstageAppButton
      label={label ?? translate("commands.backToPreviousFrontstage")}
      iconNode={icon}
      execute={onClick}
    />
  );
}

function goBack(): void {
  InternalFrontstageManager.closeNestedFrontstage().catch(UnexpectedErrors.handle);
}
