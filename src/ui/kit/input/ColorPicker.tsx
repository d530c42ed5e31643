import {
  type ComponentPropsWithRef,
  createContext,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useContext,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import type { KitTextKey } from "#ui/kit/foundation/UiCore.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { ColorValue, type HsvColorProps, measureColor } from "./ColorValue.ts";
import { TextInput } from "./Input.tsx";
import "./ColorPicker.css";

/** The hue stays when the colour turns grey. */
type Hsva = Required<HsvColorProps>;

interface PickerState {
  readonly activeColor: ColorValue;
  readonly choose: (color: ColorValue) => void;
}
const ColorPickerContext = createContext<PickerState | undefined>(undefined);
const black = ColorValue.create();

export interface ColorPickerProps {
  readonly selectedColor?: ColorValue;
  /** Called with each change, also while the dot is moved. */
  readonly onChange?: (color: ColorValue) => void;
  /** Called when a change is finished. */
  readonly onChangeComplete?: (color: ColorValue) => void;
  readonly showAlpha?: boolean;
  readonly className?: string;
  /** Ready colours, in a `ColorPalette`. */
  readonly children?: ReactNode;
}

/** Chooses a colour: in a field of its shades, by typing, or from a palette. */
export function ColorPicker({
  selectedColor = black,
  onChange,
  onChangeComplete,
  showAlpha = false,
  className,
  children,
}: ColorPickerProps) {
  const [{ hsva, source }, setState] = useState({ hsva: toHsva(selectedColor), source: selectedColor });
  // Another colour from outside starts again; one that comes back from `onChange` changes nothing.
  const current =
    source.equals(selectedColor) || ColorValue.fromHSV(hsva).equals(selectedColor) ? hsva : toHsva(selectedColor);
  const { translate } = useTranslation();
  const latest = useRef(current);
  latest.current = current;
  const activeColor = ColorValue.fromHSV(current);

  const isUnfinished = useRef(false);
  const change = (next: Hsva) => {
    isUnfinished.current = true;
    latest.current = next;
    setState({ hsva: next, source: selectedColor });
    onChange?.(ColorValue.fromHSV(next));
  };
  // Keys and presses that change nothing, such as Tab, finish nothing.
  const complete = () => {
    if (!isUnfinished.current) return;
    isUnfinished.current = false;
    onChangeComplete?.(ColorValue.fromHSV(latest.current));
  };
  const choose = (color: ColorValue) => {
    if (color.equals(ColorValue.fromHSV(latest.current))) return;
    change(toHsva(color, latest.current.h));
    complete();
  };
  const range = { type: "range", onPointerUp: complete, onKeyUp: complete } as const;
  const opaque = ColorValue.fromHSV({ ...current, a: 1 }).toHexString();
  return (
    <ColorPickerContext value={{ activeColor, choose }}>
      <div className={joinClasses("dxu-color-picker", className)}>
        <ColorField hsva={current} onChange={change} onComplete={complete} />
        <input
          {...range}
          className="dxu-hue-slider"
          aria-label={translate("color.hue")}
          max={359}
          value={current.h}
          onChange={({ target }) => change({ ...latest.current, h: Number(target.value) })}
        />
        {showAlpha && (
          <input
            {...range}
            className="dxu-opacity-slider"
            aria-label={translate("color.opacity")}
            max={1}
            step={0.01}
            value={current.a}
            style={{ "--opaque": opaque } as React.CSSProperties}
            onChange={({ target }) => change({ ...latest.current, a: Number(target.value) })}
          />
        )}
        <ColorEntry color={activeColor} showAlpha={showAlpha} onCommit={choose} />
        {children}
      </div>
    </ColorPickerContext>
  );
}

interface ColorFieldProps {
  readonly hsva: Hsva;
  readonly onChange: (hsva: Hsva) => void;
  readonly onComplete: () => void;
}

/** All shades of a hue: whiter to the left, darker to the bottom. The dot moves by pointer and arrow keys. */
function ColorField({ hsva, onChange, onComplete }: ColorFieldProps) {
  const { translate } = useTranslation();
  const dot = useRef<HTMLDivElement>(null);
  const pressedKeys = useRef(new Set<string>());
  const place = useRef({ left: 0, top: 0 });
  place.current = { left: hsva.s, top: 100 - hsva.v };
  const move = (left: number, top: number) => {
    place.current = { left: clamp(left, 100), top: clamp(top, 100) };
    onChange({ ...hsva, s: place.current.left, v: 100 - place.current.top });
  };
  const follow = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    move(((clientX - left) / width) * 100, ((clientY - top) / height) * 100);
  };
  const steps: Readonly<Record<string, readonly [dx: number, dy: number]>> = {
    ArrowDown: [0, 1],
    ArrowUp: [0, -1],
    ArrowLeft: [-1, 0],
    ArrowRight: [1, 0],
  };
  const pressKey = (event: KeyboardEvent) => {
    if (event.altKey) return;
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    pressedKeys.current.add(event.key);
    // Two keys that are held together move it aslant.
    for (const key of pressedKeys.current) {
      const [dx, dy] = steps[key];
      move(place.current.left + dx, place.current.top + dy);
    }
  };
  const releaseKey = ({ key }: KeyboardEvent) => {
    if (pressedKeys.current.delete(key) && pressedKeys.current.size === 0) onComplete();
  };
  return (
    <div
      className="dxu-color-field"
      style={{ "--hue": `hsl(${hsva.h} 100% 50%)` } as React.CSSProperties}
      onPointerDown={(event) => {
        event.preventDefault();
        event.currentTarget.setPointerCapture(event.pointerId);
        dot.current?.focus();
        follow(event);
      }}
      onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && follow(event)}
      onPointerUp={onComplete}
    >
      <div
        ref={dot}
        role="slider"
        tabIndex={0}
        aria-label={translate("color.color")}
        aria-valuenow={Math.round(hsva.s)}
        aria-valuetext={`${translate("color.saturation")} ${Math.round(hsva.s)}%, ${translate("color.lightness")} ${Math.round(hsva.v)}%`}
        className="dxu-color-dot"
        style={{
          left: `${hsva.s}%`,
          top: `${100 - hsva.v}%`,
          background: ColorValue.fromHSV({ ...hsva, a: 1 }).toHexString(),
        }}
        onKeyDown={pressKey}
        onKeyUp={releaseKey}
        onBlur={() => pressedKeys.current.clear()}
      />
    </div>
  );
}

const formats = ["hex", "hsl", "rgb"] as const;
const textKeys = {
  hex: ["color.hexadecimal", "color.opacity"],
  hsl: ["color.hue", "color.saturation", "color.lightness", "color.opacity"],
  rgb: ["color.red", "color.green", "color.blue", "color.opacity"],
} as const satisfies Readonly<Record<string, readonly KitTextKey[]>>;
type EntryFormat = (typeof formats)[number];

interface ColorEntryProps {
  readonly color: ColorValue;
  readonly showAlpha: boolean;
  readonly onCommit: (color: ColorValue) => void;
}

/** Shows the colour as text in one of three formats, and reads what is typed on Enter and when the field is left. */
function ColorEntry({ color, showAlpha, onCommit }: ColorEntryProps) {
  const { translate } = useTranslation();
  const [format, setFormat] = useState<EntryFormat>("hex");
  const [typed, setTyped] = useState<readonly string[]>();
  const [isValid, setValid] = useState(true);
  const written = writeColor(color, format, showAlpha);
  const shown = typed ?? written;
  const apply = () => {
    if (!typed) return;
    // What is written is rounded: read again, it would be another colour.
    const read = typed.every((text, index) => text === written[index]) ? color : readColor(typed, format);
    setValid(read !== undefined || format !== "hex");
    if (!read && format === "hex") return;
    setTyped(undefined);
    if (read) onCommit(read);
  };
  const names = textKeys[format].map((key) => translate(key));
  return (
    <div className="dxu-color-entry">
      <select
        aria-label={translate("color.format")}
        className="dxu-input"
        value={format}
        onChange={({ target }) => {
          setFormat(target.value as EntryFormat);
          setTyped(undefined);
          setValid(true);
        }}
      >
        {formats.map((name) => (
          <option key={name} value={name}>
            {name.toUpperCase()}
          </option>
        ))}
      </select>
      {shown.map((text, index) => (
        <TextInput
          key={names[index]}
          aria-label={names[index]}
          value={text}
          status={isValid ? undefined : "negative"}
          onChange={({ target }) => setTyped(shown.with(index, target.value))}
          onBlur={apply}
          onKeyDown={(event) => {
            if (event.key !== "Enter") return;
            event.preventDefault();
            apply();
          }}
        />
      ))}
    </div>
  );
}

function writeColor(color: ColorValue, format: EntryFormat, showAlpha: boolean): readonly string[] {
  if (format === "hex") return [color.toHexString(showAlpha)];
  const { r, g, b, a } = color.toRgbColor();
  const { h, s, l } = color.toHslColor();
  const values = format === "rgb" ? [r, g, b] : [h, s, l].map(Math.round);
  return [...values, ...(showAlpha ? [ColorValue.getFormattedColorNumber(a, 2)] : [])].map(String);
}

/** Returns the typed colour; `undefined` when it is none. */
function readColor(texts: readonly string[], format: EntryFormat): ColorValue | undefined {
  if (format === "hex") {
    const text = texts[0].replaceAll(/\s/g, "").toLowerCase();
    try {
      return text === "" ? undefined : ColorValue.create(text);
    } catch {
      return undefined;
    }
  }
  const limits = format === "hsl" ? [360, 100, 100, 1] : [255, 255, 255, 1];
  const values = texts.map(Number);
  if (!values.every((value, index) => value >= 0 && value <= limits[index])) return undefined;
  const [x, y, z, a] = values;
  return ColorValue.create(format === "rgb" ? { r: x, g: y, b: z, a } : { h: x, s: y, l: z, a });
}

/** Without rounding, so that the same colour comes back. A grey has no hue: it keeps the given one. */
function toHsva(color: ColorValue, greyHue = 0): Hsva {
  const { hue, max, min } = measureColor(color.toTbgr());
  const isGrey = max === min;
  return { h: isGrey ? greyHue : hue, s: isGrey ? 0 : (1 - min / max) * 100, v: max * 100, a: color.toRgbColor().a };
}

function clamp(value: number, high: number): number {
  return Math.min(Math.max(value, 0), high);
}

export interface ColorSwatchProps extends Omit<ComponentPropsWithRef<"button">, "color"> {
  readonly color: ColorValue;
  readonly isActive?: boolean;
}

/** A small box of a colour. With `onClick` it is a button. */
export function ColorSwatch({ color, isActive, className, style, ...attributes }: ColorSwatchProps) {
  const shared = {
    className: joinClasses("dxu-color-swatch", isActive && "dxu-active", className),
    style: { "--color": color.toRgbString(true), ...style } as React.CSSProperties,
  };
  const name = attributes["aria-label"] ?? color.toHexString();
  return attributes.onClick ? (
    <button type="button" {...attributes} {...shared} aria-label={name} aria-pressed={isActive} />
  ) : (
    <span {...shared} />
  );
}

export interface ColorPaletteProps {
  readonly colors: readonly ColorValue[];
  readonly label?: ReactNode;
}

/** Ready colours to choose from, in a `ColorPicker`. */
export function ColorPalette({ colors, label }: ColorPaletteProps) {
  const picker = useContext(ColorPickerContext);
  return (
    <div className="dxu-color-palette-wrapper">
      {label}
      <div className="dxu-color-palette">
        {colors.map((color) => (
          <ColorSwatch
            key={color.toTbgr()}
            color={color}
            isActive={picker?.activeColor.equals(color)}
            onClick={() => picker?.choose(color)}
          />
        ))}
      </div>
    </div>
  );
}
