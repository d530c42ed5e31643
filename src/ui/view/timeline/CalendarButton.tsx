/*
 * Wraps the kit's button in a tooltip and passes the caller's attributes on to it.
 */
import type { ComponentPropsWithRef } from "react";
import { SvgCalendar } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { Tooltip } from "#ui/kit/overlay/Tooltip.tsx";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";

/** Shows a date and a time, and opens what chooses others. */
export function CalendarButton({ children, ...attributes }: ComponentPropsWithRef<"button">) {
  // The attributes are spread first, so the style, icon, title and test id set here win over the
  // caller's. Handlers such as onClick pass through unchanged.
  const { translate } = UiVarnixComponents.useTranslation();
  const name = translate("solartimeline.dateTime");
  return (
    <Tooltip content={name}>
      <Button
        {...attributes}
        styleType="borderless"
        startIcon={<SvgCalendar />}
        title={name}
        data-testid="solar-date-time-button"
      >
        <span className="solar-timeline-date-time">{children}</span>
      </Button>
    </Tooltip>
  );
}
