import { useRef, useState } from "react";
import { useLayoutResizeObserver } from "#ui/kit/foundation/useLayoutResizeObserver.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { type ConfigurableCreateInfo, WidgetControl } from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { TrivecFieldContainer } from "./TrivecFieldContainer.tsx";

/** In pixels. Only wider panels have the fields side by side. */
const maximumVerticalWidth = 400;

/** The values of the next point, in a panel. */
export function TrivecWidget() {
  const element = useRef<HTMLDivElement>(null);
  const [orientation, setOrientation] = useState<Orientation>(Orientation.Vertical);
  useLayoutResizeObserver(element, (width) =>
    setOrientation(width > maximumVerticalWidth ? Orientation.Horizontal : Orientation.Vertical),
  );
  return (
    <div ref={element}>
      <TrivecFieldContainer orientation={orientation} />
    </div>
  );
}

/** Supplies the widget to screens that name it by its class. */
export class TrivecWidgetControl extends WidgetControl {
  static readonly id = "TrivecWidget";

  static get label(): string {
    return frameworkTexts.translate("trivec.dialogTitle");
  }

  constructor(info: ConfigurableCreateInfo, options: unknown) {
    super(info, options);
    this.reactNode = <TrivecWidget />;
  }
}
