import { type CSSProperties, useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { TrivecShortcuts } from "#frontend/tools/trivec/TrivecShortcuts.ts";
import { ItemField } from "#frontend/tools/trivec/TrivecState.ts";
import { useLayoutResizeObserver } from "#ui/kit/foundation/useLayoutResizeObserver.ts";
import { Orientation } from "#ui/kit/frame/ElementSeparator.tsx";
import { SvgAngle, SvgDistance, SvgHeight, SvgLock, SvgLockUnlocked } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { TextInput } from "#ui/kit/input/Input.tsx";
import { getCSSColorFromDef } from "#ui/property/color/ColorSwatch.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { FrameworkTrivec } from "./FrameworkTrivec.ts";
import { useTrivecStore } from "./trivecStore.tsx";
import "./trivec.css";

const fields = [
  { field: ItemField.DIST_Item, name: "distance", symbol: <SvgDistance /> },
  { field: ItemField.ANGLE_Item, name: "angle", symbol: <SvgAngle /> },
  { field: ItemField.X_Item, name: "x", symbol: "X" },
  { field: ItemField.Y_Item, name: "y", symbol: "Y" },
  { field: ItemField.Z_Item, name: "z", symbol: <SvgHeight /> },
] as const;

/** How the fields look, besides what the theme says. */
export interface TrivecFieldLook {
  readonly style?: CSSProperties;
  readonly backgroundColor?: ColorDef | string;
  readonly color?: ColorDef | string;
}

export interface TrivecFieldContainerProps {
  readonly orientation?: Orientation;
  readonly look?: TrivecFieldLook;
}

/** The values of the next point. While people see it, they type them here and not beside the compass. */
export function TrivecFieldContainer({ orientation = Orientation.Vertical, look = {} }: TrivecFieldContainerProps) {
  const { translate } = useTranslation();
  const inputs = useRef(new Map<ItemField, HTMLInputElement>());
  const is3d = useTrivecStore((state) => state.is3d);
  const element = useRef<HTMLDivElement>(null);
  const [isShown, setShown] = useState(false);
  // Behind another tab it has no size.
  useLayoutResizeObserver(element, (width) => setShown(width > 0));
  useLayoutEffect(() => (isShown ? getFrameworkTrivec()?.attachInputs(inputs.current) : undefined), [isShown]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a set of fields has a frame and a title of its own
    <div
      ref={element}
      role="group"
      aria-label={translate("trivec.dialogTitle")}
      className="uifw-trivec"
      data-horizontal={orientation === Orientation.Horizontal || undefined}
    >
      {fields.map(({ field, name, symbol }) => (
        <div key={field} hidden={field === ItemField.Z_Item && !is3d}>
          <FieldLock field={field} />
          <span title={translate(`trivec.fields.${name}`)}>
            {orientation === Orientation.Horizontal ? symbol : translate(`trivec.fields.${name}`)}
          </span>
          <TextInput
            ref={(input) => {
              if (input) inputs.current.set(field, input);
            }}
            size="small"
            autoComplete="off"
            spellCheck={false}
            aria-label={translate(`trivec.fields.${name}`)}
            style={createFieldStyle(look.style, look.backgroundColor, look.color)}
          />
        </div>
      ))}
    </div>
  );
}

function getFrameworkTrivec(): FrameworkTrivec | undefined {
  const { trivec } = VarnixApp;
  return trivec instanceof FrameworkTrivec ? trivec : undefined;
}

const subscribe = (onChange: () => void) => getFrameworkTrivec()?.onFieldChanged.addListener(onChange) ?? (() => {});

/** Keeps a value for the points to come. */
function FieldLock({ field }: { readonly field: ItemField }) {
  const { translate } = useTranslation();
  const { trivec } = VarnixApp;
  const isLocked = useSyncExternalStore(subscribe, () => trivec.getFieldLock(field));
  return (
    <IconButton
      styleType="borderless"
      size="small"
      label={translate("trivec.lock")}
      aria-pressed={isLocked}
      onClick={() => {
        trivec.setFieldLock(field, !isLocked);
        TrivecShortcuts.itemFieldLockToggle(field);
      }}
    >
      {isLocked ? <SvgLock /> : <SvgLockUnlocked />}
    </IconButton>
  );
}

/** Returns a style with these colours; nothing without any of them. */
export function createFieldStyle(
  base?: CSSProperties,
  backgroundColor?: ColorDef | string,
  color?: ColorDef | string,
): CSSProperties | undefined {
  if (!base && backgroundColor === undefined && color === undefined) return undefined;
  const toCss = (given: ColorDef | string) => (typeof given === "string" ? given : getCSSColorFromDef(given));
  return {
    ...base,
    ...(backgroundColor !== undefined && { backgroundColor: toCss(backgroundColor) }),
    ...(color !== undefined && { color: toCss(color) }),
  };
}
