import {
  type ComponentPropsWithRef,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Tooltip, type TooltipProps } from "#ui/kit/overlay/Tooltip.tsx";
import "./Slider.css";

export interface SliderProps extends Omit<ComponentPropsWithRef<"div">, "onChange"> {
  /** One value for each thumb. */
  readonly values: readonly number[];
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  /** The texts at the ends: the limits when absent. */
  readonly minLabel?: ReactNode;
  readonly maxLabel?: ReactNode;
  readonly disabled?: boolean;
  readonly orientation?: "horizontal" | "vertical";
  /** Whether a thumb may pass the next one. */
  readonly thumbMode?: "inhibit-crossing" | "allow-crossing";
  /** Called when a change is finished. */
  readonly onChange?: (values: readonly number[]) => void;
  /** Called with each change, also while a thumb is dragged. */
  readonly onUpdate?: (values: readonly number[]) => void;
  readonly tooltipProps?: (index: number, value: number) => Partial<TooltipProps> | undefined;
  readonly thumbProps?: (index: number) => ComponentPropsWithRef<"div">;
  readonly trackContainerProps?: ComponentPropsWithRef<"div">;
  /** Small texts along the track. */
  readonly tickLabels?: readonly string[];
}

interface Segment {
  readonly left: number;
  readonly right: number;
}

/** Returns the stretches of the track between its ends and the thumbs; none when a value lies outside. */
export function generateSegments(values: readonly number[], min: number, max: number): readonly Segment[] {
  const sorted = values.toSorted((first, second) => first - second);
  if (sorted.length === 0 || sorted[0] < min || sorted[sorted.length - 1] > max || min === max) return [];
  return [...sorted, max].map((right, index) => ({ left: index === 0 ? min : sorted[index - 1], right }));
}

/** Returns where a point lies along a slider, from 0 to 1. A vertical one begins at the bottom. */
export function getPercentageOfRectangle(
  rect: Pick<DOMRectReadOnly, "left" | "right" | "top" | "bottom" | "width" | "height">,
  x: number,
  y: number,
  orientation: "horizontal" | "vertical",
): number {
  if (orientation === "horizontal") return (Math.min(Math.max(x, rect.left), rect.right) - rect.left) / rect.width;
  return (rect.bottom - Math.min(Math.max(y, rect.top), rect.bottom)) / rect.height;
}

/** Gives the focus to a thumb, unless it has it. */
export function focusThumb(container: HTMLElement, index: number): void {
  const { activeElement } = container.ownerDocument;
  const isFocused = container.contains(activeElement) && activeElement?.getAttribute("data-index") === String(index);
  if (!isFocused) container.querySelector<HTMLElement>(`[data-index="${index}"]`)?.focus();
}

/** Chooses one number or several on a line. */
export function Slider({
  values,
  min = 0,
  max = 100,
  step = 1,
  minLabel = min,
  maxLabel = max,
  disabled,
  orientation = "horizontal",
  thumbMode = "inhibit-crossing",
  onChange,
  onUpdate,
  tooltipProps,
  thumbProps,
  trackContainerProps,
  tickLabels,
  className,
  "aria-label": label,
  "aria-labelledby": labelledBy,
  ...attributes
}: SliderProps) {
  const container = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState({ values, from: values });
  const [dragged, setDragged] = useState<number>();
  /** Like `dragged`, and known before the next drawing. */
  const held = useRef<number>(undefined);
  // The owner's values hold, but while a thumb is moved they may lag behind.
  const current = shown.from === values || dragged !== undefined ? shown.values : values;
  const latest = useRef(current);
  latest.current = current;
  /** The value that was reported last, or that the thumb had when it was taken. */
  const reported = useRef(current);

  const getLimits = (index: number): readonly [low: number, high: number] => {
    if (thumbMode === "allow-crossing") return [min, max];
    return [latest.current[index - 1] ?? min, latest.current[index + 1] ?? max];
  };
  const setThumb = (index: number, value: number, isFinished: boolean) => {
    const [low, high] = getLimits(index);
    const next = Math.min(Math.max(value, low), high);
    if (next === latest.current[index]) return false;
    latest.current = latest.current.with(index, next);
    setShown({ values: latest.current, from: values });
    onUpdate?.(latest.current);
    if (isFinished) report();
    return true;
  };
  const report = () => {
    reported.current = latest.current;
    onChange?.(latest.current);
  };
  const getValue = ({ clientX, clientY }: PointerEvent): number => {
    const rect = container.current?.getBoundingClientRect();
    if (!rect) return min;
    const fraction = getPercentageOfRectangle(rect, clientX, clientY, orientation);
    return roundToStep(min + (max - min) * fraction, min, step);
  };

  /** If several thumbs are in one place, returns the one that can move to the value. */
  const findMovable = (index: number, value: number): number => {
    const place = latest.current[index];
    return value > place ? latest.current.lastIndexOf(place) : latest.current.indexOf(place);
  };
  const hold = (index: number | undefined) => {
    held.current = index;
    setDragged(index);
  };

  const press = (event: PointerEvent<HTMLDivElement>) => {
    if (disabled || event.button !== 0 || !container.current) return;
    const value = getValue(event);
    const distances = latest.current.map((thumb) => Math.abs(thumb - value));
    const pressed = (event.target as Element).closest<HTMLElement>("[data-index]")?.dataset.index;
    const nearest = distances.indexOf(Math.min(...distances));
    const index = pressed === undefined ? findMovable(nearest, value) : Number(pressed);
    event.currentTarget.setPointerCapture(event.pointerId);
    hold(index);
    // While it is dragged the thumb starts from where it is now.
    setShown({ values: latest.current, from: values });
    reported.current = latest.current;
    event.preventDefault();
    focusThumb(container.current, index);
    if (pressed === undefined && setThumb(index, value, true)) event.stopPropagation();
  };
  const drag = (event: PointerEvent) => {
    if (held.current === undefined) return;
    const value = getValue(event);
    const isFirstMove = latest.current === reported.current;
    const index = isFirstMove ? findMovable(held.current, value) : held.current;
    if (index !== held.current) {
      hold(index);
      if (container.current) focusThumb(container.current, index);
    }
    setThumb(index, value, false);
  };
  const release = () => {
    if (held.current === undefined) return;
    hold(undefined);
    if (latest.current.some((value, index) => value !== reported.current[index])) report();
  };
  const pressKey = (event: KeyboardEvent, index: number) => {
    const large = Math.max(step, roundToStep((max - min) / 10, 0, step));
    const value = latest.current[index];
    const targets: Readonly<Record<string, number>> = {
      ArrowRight: value + step,
      ArrowUp: value + step,
      ArrowLeft: value - step,
      ArrowDown: value - step,
      PageUp: value + large,
      PageDown: value - large,
      Home: min,
      End: max,
    };
    const target = targets[event.key];
    if (disabled || target === undefined) return;
    event.preventDefault();
    setThumb(index, roundToStep(target, min, step), true);
  };

  const getPlace = (value: number) => `${Math.min(Math.max((value - min) / (max - min || 1), 0), 1) * 100}%`;
  const segments = generateSegments(current, min, max);
  const isVertical = orientation === "vertical";
  return (
    <div
      {...attributes}
      className={joinClasses("dxu-slider-container", disabled && "dxu-disabled", className)}
      data-dxu-orientation={orientation}
    >
      {minLabel !== "" && <span className="dxu-slider-min">{minLabel}</span>}
      <div
        {...trackContainerProps}
        ref={container}
        className={joinClasses("dxu-slider", trackContainerProps?.className)}
        onPointerDown={press}
        onPointerMove={drag}
        onLostPointerCapture={release}
      >
        <div className="dxu-slider-rail" />
        {segments.map(({ left, right }, index) =>
          // With one thumb what lies before it is filled, with more what lies between two.
          (current.length === 1 ? index === 0 : index % 2 === 1) ? (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: the stretches differ only in their order
              key={`track-${index}`}
              className="dxu-slider-track"
              style={
                isVertical
                  ? { bottom: getPlace(left), top: `calc(100% - ${getPlace(right)})` }
                  : { left: getPlace(left), right: `calc(100% - ${getPlace(right)})` }
              }
            />
          ) : undefined,
        )}
        {current.map((value, index) => {
          const [low, high] = getLimits(index);
          const { className: thumbClass, ...thumb } = thumbProps?.(index) ?? {};
          return (
            <Tooltip
              // biome-ignore lint/suspicious/noArrayIndexKey: the thumbs differ only in their order
              key={`thumb-${index}`}
              content={value}
              placement="top"
              ariaStrategy="none"
              {...(dragged === index && { visible: true })}
              {...tooltipProps?.(index, value)}
            >
              <div
                role="slider"
                tabIndex={disabled ? -1 : 0}
                aria-label={label}
                aria-labelledby={labelledBy}
                aria-valuemin={low}
                aria-valuemax={high}
                aria-valuenow={value}
                aria-orientation={orientation}
                aria-disabled={disabled || undefined}
                {...thumb}
                data-index={index}
                className={joinClasses("dxu-slider-thumb", thumbClass)}
                style={{ [isVertical ? "bottom" : "left"]: getPlace(value), ...thumb.style }}
                onKeyDown={(event) => pressKey(event, index)}
              />
            </Tooltip>
          );
        })}
        {tickLabels && (
          <div className="dxu-slider-ticks" aria-hidden>
            {tickLabels.map((tick) => (
              <span key={tick}>{tick}</span>
            ))}
          </div>
        )}
      </div>
      {maxLabel !== "" && <span className="dxu-slider-max">{maxLabel}</span>}
    </div>
  );
}

/** Rounds to the nearest step counted from `origin`, without the noise of binary fractions. */
function roundToStep(value: number, origin: number, step: number): number {
  return Number((origin + Math.round((value - origin) / step) * step).toPrecision(12));
}
