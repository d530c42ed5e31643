/*
 * Draws a cube turned like the viewport's view, and turns clicks, arrow keys and drags into turns
 * of that view. One CubeTurn lives as long as the component and holds the current rotation:
 * animateTo and the drag move it, and follow brings it in line with the view. It reports rotations
 * to a callback that writes straight to the DOM, so React draws again for hover, focus and new
 * props but not for each step of a turn. Clicks, arrows and drags ask isLocked first.
 */
import {
  type FocusEvent,
  type KeyboardEvent,
  type PointerEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";
import { Cube, cubeTurnProperty, toCssMatrix } from "./Cube.tsx";
import { CubeTurn } from "./CubeTurn.ts";
import { getArrowRotationAndFace, getCellRotation, getFace } from "./cubeRotations.ts";
import { Face } from "./Face.ts";
import { isNorthUp } from "./isNorthUp.ts";
import { markCells, NavigationCubeFace } from "./NavigationCubeFace.tsx";
import { Pointer } from "./Pointer.ts";
import { PointerButton } from "./PointerButton.tsx";
import { useCubeDrag } from "./useCubeDrag.ts";
import "./CubeNavigationAid.css";

export interface CubeNavigationAidProps {
  /**
   * Used for the labels alone: it decides between front and south, for example. The view that is
   * turned comes from `viewport`.
   */
  readonly varnixConnection: VarnixConnection | undefined;
  readonly viewport?: ScreenViewport;
  /** How long the cube turns after a click, in seconds. */
  readonly animationTime?: number;
  /** Called after the cube has turned, and when it must not be turned. */
  readonly onAnimationEnd?: () => void;
  /** Whether the arrows also make the horizon level. */
  readonly favorHeadsUpRotation?: boolean;
}

/**
 * The order matters: a button is found again by its index here, and the first entry is the one
 * that Tab reaches at first.
 */
const arrows = [
  [Pointer.Up, "ArrowUp", "navigationCube.turnUp"],
  [Pointer.Left, "ArrowLeft", "navigationCube.turnLeft"],
  [Pointer.Right, "ArrowRight", "navigationCube.turnRight"],
  [Pointer.Down, "ArrowDown", "navigationCube.turnDown"],
] as const;

/** A cube that shows from where a 3D view looks, and turns the view when it is clicked or dragged. */
export function CubeNavigationAid({
  varnixConnection,
  viewport,
  animationTime,
  onAnimationEnd,
  favorHeadsUpRotation,
}: CubeNavigationAidProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const container = useRef<HTMLDivElement>(null);
  // Zero counts as not given, so it also means 0.4 seconds.
  const options = { viewport, animationTime: animationTime || 0.4, onAnimationEnd };
  // The view moves often: nothing but the cube's property changes then.
  const [turn] = useState(() => {
    const show = (rotation: Matrix3d) => {
      container.current
        ?.querySelector<HTMLElement>(".nav-cube")
        ?.style.setProperty(cubeTurnProperty, toCssMatrix(rotation));
      // Beside a corner there is no room for the arrows.
      container.current?.classList.toggle("cube-straight", getFace(rotation) !== Face.None);
    };
    // Made once, with the options of the first render. The effect below replaces them after each
    // render.
    return new CubeTurn(options, show);
  });
  // Without a dependency list, and before the effect that calls follow, so that follow already
  // finds the current options.
  useLayoutEffect(() => {
    turn.options = options;
  });
  useLayoutEffect(() => {
    // In a layout effect, so the cube is turned before the browser first paints it. Otherwise it
    // would show its initial rotation for a moment.
    turn.follow(viewport);
    const removals = [
      ViewportComponentEvents.onViewRotationChangeEvent.addListener((args) => turn.follow(args.viewport)),
      // The cube would turn the view away from there again.
      viewport?.onViewUndoRedo.addListener(() => {
        // The turn is used again after this, here and when another viewport is set. So dispose may
        // stop what is running but must leave the object usable.
        turn.dispose();
        turn.follow(viewport);
      }),
    ];
    return () => {
      for (const remove of removals) remove?.();
      turn.dispose();
    };
  }, [turn, viewport]);

  /** The view stands still while people draw on it. */
  const isLocked = () => {
    // markupView is undefined while nothing is marked up. Without the first check, a cube that has
    // no viewport would count as locked then.
    const isMarkedUp = viewport !== undefined && VarnixApp.toolAdmin.markupView === viewport;
    // Asking has an effect: the caller hears that no turn will come. So ask only when a turn is
    // really wanted, and not while rendering.
    if (isMarkedUp) onAnimationEnd?.();
    return isMarkedUp;
  };
  const onArrowClick = (arrow: Pointer) => {
    if (isLocked()) return;
    const target = getArrowRotationAndFace(arrow, turn.rotation, favorHeadsUpRotation);
    // There may be no target for an arrow. Then nothing turns, and onAnimationEnd isn't called
    // here.
    if (target) turn.animateTo(target.newRotation, target.face);
  };
  const { startDrag, wasDragged } = useCubeDrag(turn, container);
  // The browser may send a click at the end of a drag, which must not turn the cube once more.
  // That is checked first, so a drag doesn't report an end through isLocked. The callback keeps
  // its identity, or the faces below would be made anew at each render.
  const onCellClick = useUnreactiveCallback((direction: Vector3d, face: Face) => {
    if (!wasDragged() && !isLocked()) turn.animateTo(getCellRotation(direction, turn.rotation), face);
  });

  const isFacingNorth = useMemo(
    () => varnixConnection !== undefined && isNorthUp(varnixConnection),
    [varnixConnection],
  );
  const faces = useMemo(() => {
    const draw = ([face, side, direction]: (typeof sides)[number]) => {
      const label = translate(isFacingNorth ? direction : side);
      return [face, <NavigationCubeFace key={face} face={face} label={label} onCellClick={onCellClick} />];
    };
    return Object.fromEntries(sides.map(draw));
  }, [isFacingNorth, translate, onCellClick]);

  const [hasPointer, setHasPointer] = useState(false);
  // The arrow that has the focus, or undefined when the focus is outside the toolbar. Just one
  // button is in the tab order: this one, or the first if there is none.
  const [focused, setFocused] = useState<Pointer>();
  const mark = (className: "cube-hover" | "cube-active") => (event: PointerEvent) => {
    // Between cells, and when the pointer leaves, there is no cell and the direction passed on is
    // undefined.
    const cell =
      event.type === "pointerleave" ? null : (event.target as Element).closest<HTMLElement>("[data-direction]");
    markCells(event.currentTarget, className, cell?.dataset.direction);
  };
  return (
    <div
      ref={container}
      role="toolbar"
      aria-label={translate("navigationCube.label")}
      className="components-cube-container"
      onPointerEnter={() => setHasPointer(true)}
      onPointerLeave={() => setHasPointer(false)}
      onBlur={(event: FocusEvent) => !event.currentTarget.contains(event.relatedTarget) && setFocused(undefined)}
      onKeyDown={(event: KeyboardEvent) => {
        const arrow = arrows.find(([, key]) => key === event.key);
        if (!arrow) return;
        event.preventDefault();
        event.stopPropagation();
        // Relies on the buttons standing in the document in the order of `arrows`. The focus moves
        // even if the view is locked and doesn't turn.
        container.current?.querySelectorAll<HTMLElement>(".cube-pointer")[arrows.indexOf(arrow)]?.focus();
        onArrowClick(arrow[0]);
      }}
    >
      <div
        className="cube-element-container"
        aria-hidden="true"
        onPointerOver={mark("cube-hover")}
        onPointerLeave={mark("cube-hover")}
        onPointerDown={(event) => {
          mark("cube-active")(event);
          // isLocked comes last, so that a second finger or another mouse button doesn't set off
          // onAnimationEnd.
          if (event.isPrimary && event.button === 0 && !isLocked()) startDrag(event);
        }}
        // The keyboard stays with the view.
        onMouseDown={(event) => event.preventDefault()}
      >
        <Cube className="nav-cube" faces={faces} rotMatrix={initialRotation} />
      </div>
      {arrows.map(([pointerType, , key], i) => (
        <PointerButton
          key={key}
          pointerType={pointerType}
          visible={hasPointer || focused !== undefined}
          title={translate(key)}
          tabIndex={pointerType === focused || (focused === undefined && i === 0) ? 0 : -1}
          onFocus={() => setFocused(pointerType)}
          onArrowClick={onArrowClick}
        />
      ))}
    </div>
  );
}

/**
 * A constant on purpose: React sees the same style value at each render and leaves alone the
 * property that the turn has set on the element. Passing the current rotation would need a render
 * for each step.
 */
const initialRotation = Matrix3d.createIdentity();

/** What is written on the sides, and what it is when north is up. */
const sides = [
  [Face.Front, "navigationCube.front", "navigationCube.south"],
  [Face.Back, "navigationCube.back", "navigationCube.north"],
  [Face.Right, "navigationCube.right", "navigationCube.east"],
  [Face.Left, "navigationCube.left", "navigationCube.west"],
  [Face.Top, "navigationCube.top", "navigationCube.top"],
  [Face.Bottom, "navigationCube.bottom", "navigationCube.bottom"],
] as const;
