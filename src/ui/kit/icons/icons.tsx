/*
 * Holds the drawings of the kit's small icons, each made once when the module loads. Drawings
 * taken unchanged from lucide-react go through createLineIcon, mixed elements through createIcon,
 * and plain path strings through createSolidIcon. The own drawings are laid out on a square of 16
 * units. Outlines, holes and marks that several icons share are constants, which have to stand
 * above the icons built from them, because a `const` can't be read before its line has run.
 */
import {
  ArrowLeft,
  ArrowUp,
  Box,
  Calendar,
  Camera,
  Check,
  ChevronDown,
  ChevronLeft,
  ChevronRight,
  ChevronsLeft,
  ChevronsRight,
  ChevronUp,
  CircleArrowLeft,
  Copy,
  ExternalLink,
  Eye,
  EyeOff,
  FileBox,
  Folder,
  Footprints,
  Funnel,
  Hand,
  Info,
  Layers,
  List,
  ListTree,
  LockKeyhole,
  LockKeyholeOpen,
  MapPin,
  Maximize,
  Maximize2,
  Minimize2,
  Minus,
  Moon,
  Mouse,
  MousePointer2,
  MoveVertical,
  PaintBucket,
  Paintbrush,
  PanelBottom,
  PanelLeft,
  PanelRight,
  PanelTop,
  PencilRuler,
  Pin,
  Play,
  Plus,
  Redo2,
  Repeat,
  Rotate3d,
  RotateCcw,
  Ruler,
  RulerDimensionLine,
  Scissors,
  Search,
  Settings2,
  Square,
  SquareDashedMousePointer,
  SquarePen,
  SquareTerminal,
  Sun,
  Trash2,
  Undo2,
  Upload,
  Workflow,
  X,
} from "lucide-react";
import { createIcon, createLineIcon, createSolidIcon } from "./createIcon.tsx";

export const SvgAdd = createLineIcon(Plus);
export const SvgArrowLeft = createLineIcon(ArrowLeft);
export const SvgArrowUp = createLineIcon(ArrowUp);
export const SvgBackCircular = createLineIcon(CircleArrowLeft);
/** A page with a square for the day. */
export const SvgCalendar = createIcon(
  <>
    <Calendar size={16} color="inherit" strokeWidth={1.75} />
    <path d="M8.7 9.2h2.8V12H8.7Z" />
  </>,
);
export const SvgCamera = createLineIcon(Camera);
export const SvgCheckmark = createLineIcon(Check);
export const SvgChevronDown = createLineIcon(ChevronDown);
export const SvgChevronLeft = createLineIcon(ChevronLeft);
export const SvgChevronRight = createLineIcon(ChevronRight);
export const SvgChevronLeftDouble = createLineIcon(ChevronsLeft);
export const SvgChevronRightDouble = createLineIcon(ChevronsRight);
/**
 * Size 12 at offset 2 covers 2 to 14, the middle of the 16 units. Lucide counts strokes on a grid
 * of 24, so the line is 2.25 × 12 / 24 = 1.125 thick, close to the 1.75 × 16 / 24 = 1.17 of a
 * full-size drawing. With the same `strokeWidth` it would look thinner.
 */
export const SvgChevronRightSmall = createIcon(
  <ChevronRight x={2} y={2} size={12} color="inherit" strokeWidth={2.25} />,
);
export const SvgChevronUp = createLineIcon(ChevronUp);
export const SvgClose = createLineIcon(X);
/**
 * Covers 1 to 15. Its stroke of 2 × 14 / 24 = 1.17 equals that of a drawing of size 16 with stroke
 * 1.75, so a change of size needs a new `strokeWidth` too.
 */
export const SvgCloseSmall = createIcon(<X x={1} y={1} size={14} color="inherit" strokeWidth={2} />);
export const SvgConsole = createLineIcon(SquareTerminal);
export const SvgCopy = createLineIcon(Copy);
export const SvgCursor = createLineIcon(MousePointer2);
export const SvgDelete = createLineIcon(Trash2);
export const SvgDistance = createLineIcon(RulerDimensionLine);
export const SvgDockBottom = createLineIcon(PanelBottom);
export const SvgDockLeft = createLineIcon(PanelLeft);
export const SvgDockRight = createLineIcon(PanelRight);
export const SvgDockTop = createLineIcon(PanelTop);
export const SvgDrawing = createLineIcon(Square);
/** Lower than wide, unlike a circle. */
export const SvgEllipse = createIcon(
  <ellipse cx={8} cy={8} rx={6.8} ry={4.4} style={{ fill: "none" }} strokeWidth={1.2} />,
);
export const SvgFilterHollow = createLineIcon(Funnel);
export const SvgFolder = createLineIcon(Folder);
export const SvgGroupBy = createLineIcon(ListTree);
export const SvgGyroscope = createLineIcon(Rotate3d);
export const SvgHeight = createLineIcon(MoveVertical);
export const SvgHand = createLineIcon(Hand);
export const SvgInfo = createLineIcon(Info);
export const SvgItem = createLineIcon(Box);
export const SvgLayers = createLineIcon(Layers);
export const SvgList = createLineIcon(List);
export const SvgLocation = createLineIcon(MapPin);
export const SvgLock = createLineIcon(LockKeyhole);
export const SvgLockUnlocked = createLineIcon(LockKeyholeOpen);
export const SvgLoop = createLineIcon(Repeat);
export const SvgMeasure = createLineIcon(Ruler);
export const SvgMarkup = createLineIcon(SquarePen);
export const SvgMinimize = createLineIcon(Minus);
export const SvgModelFile = createLineIcon(FileBox);
export const SvgMoon = createLineIcon(Moon);
export const SvgPainting = createLineIcon(Paintbrush);
export const SvgPinHollow = createLineIcon(Pin);
export const SvgPlay = createLineIcon(Play);
export const SvgProcess = createLineIcon(Workflow);
export const SvgRedo = createLineIcon(Redo2);
export const SvgRotateLeft = createLineIcon(RotateCcw);
export const SvgScissors = createLineIcon(Scissors);
export const SvgSearch = createLineIcon(Search);
export const SvgSheet = createLineIcon(PencilRuler);
export const SvgSolidFill = createLineIcon(PaintBucket);
export const SvgSun = createLineIcon(Sun);
export const SvgUndo = createLineIcon(Undo2);
export const SvgUpload = createLineIcon(Upload);
export const SvgVisibilityHide = createLineIcon(EyeOff);
export const SvgVisibilityShow = createLineIcon(Eye);
export const SvgWalk = createLineIcon(Footprints);
export const SvgWindowArea = createLineIcon(SquareDashedMousePointer);
export const SvgWindowMaximize = createLineIcon(Maximize);
export const SvgWindowPopout = createLineIcon(ExternalLink);
export const SvgWindowSettings = createLineIcon(Settings2);
export const SvgWindowZoomIn = createLineIcon(Minimize2);
export const SvgWindowZoomOut = createLineIcon(Maximize2);

/** An eye of which one half is faded: some of the things are shown. */
export const SvgVisibilityHalf = createIcon(
  <>
    <svg width="8" height="16" aria-hidden>
      <Eye size={16} color="inherit" strokeWidth={1.75} />
    </svg>
    <Eye size={16} color="inherit" strokeWidth={1.75} opacity={0.35} />
  </>,
);

/**
 * Draws a circle of radius 1.25 around x, y as two half arcs, since one arc that ends where it
 * starts draws nothing. For 3, 8 it starts at 1.75 8, goes 2.5 to the right and comes back.
 */
const dot = (x: number, y: number) => `M${x - 1.25} ${y}a1.25 1.25 0 1 0 2.5 0a1.25 1.25 0 1 0-2.5 0Z`;
/**
 * The outer dots reach from 1.75 to 14.25, which leaves the same margin of 1.75 at both ends.
 */
export const SvgMore = createSolidIcon(dot(3, 8), dot(8, 8), dot(13, 8));
export const SvgMoreVertical = createSolidIcon(dot(8, 3), dot(8, 8), dot(8, 13));
/**
 * Gives six dots, row by row: 6 3, 10 3, 6 8, 10 8, 6 13, 10 13. `flatMap` is needed because each
 * path has to be an argument of its own, not a pair.
 */
export const SvgDragHandleVertical = createSolidIcon(...[3, 8, 13].flatMap((y) => [dot(6, y), dot(10, y)]));

/**
 * The carets mirror each other about the middle, 8: the base at 5.5 here is at 16 - 5.5 = 10.5 in
 * SvgCaretUp, and the tip at 11.5 is at 4.5. Change them together, or an arrow that flips will
 * seem to jump.
 */
export const SvgCaretDown = createSolidIcon("M2 5.5h12L8 11.5Z");
export const SvgCaretUp = createSolidIcon("M2 10.5h12L8 4.5Z");
/**
 * SvgCaretUp with x and y swapped: the base is at x 10.5 and the tip at 4.5.
 */
export const SvgCaretLeft = createSolidIcon("M10.5 2v12L4.5 8Z");
/**
 * The small carets keep the proportions of the large ones: 7 wide and 3.5 deep, against 12 and 6.
 */
export const SvgCaretDownSmall = createSolidIcon("M4.5 6.5h7L8 10Z");
export const SvgCaretUpSmall = createSolidIcon("M4.5 9.5h7L8 6Z");
export const SvgCaretRightSmall = createSolidIcon("M6.5 4.5v7L10 8Z");
/**
 * Two bars 3 wide with a gap of 3, and 3.5 free on either side.
 */
export const SvgPause = createSolidIcon("M3.5 2.5h3v11h-3Z", "M9.5 2.5h3v11h-3Z");
export const SvgPin = createSolidIcon(
  "M9.6 1 15 6.4l-1 1-.9-.3-2.9 2.9.2 2.4-1.2 1.2L5.9 10.3 1.7 15l-.7-.7 4.7-4.2L2.4 6.8l1.2-1.2 2.4.2 2.9-2.9-.3-.9Z",
);
/**
 * A lower-case `m` counts from the origin only at the very start of a path. Behind another outline
 * in the same path, this star would be displaced.
 */
export const SvgStar = createSolidIcon("m8 .8 2.2 4.7 5.1.6-3.8 3.5 1 5.1L8 12.2l-4.5 2.5 1-5.1L.7 6.1l5.1-.6Z");
export const SvgFilter = createSolidIcon("M1 2h14v1.6L9.8 9v5.8L6.2 13V9L1 3.6Z");

/**
 * One outline for both strokes, so they can't show a seam or overlap. The upright and the foot are
 * both 1.8 thick.
 */
export const SvgSnapsPerpendicular = createSolidIcon("M7.1 2h1.8v10.2H15V14H1v-1.8h6.1Z");
/**
 * The second `m` counts from where the outline began, 12.9 1.6, so the gap between the arms starts
 * at 5.5 11.8. A new starting point for the outline would move the gap as well.
 */
export const SvgAngle = createSolidIcon(
  "M12.9 1.6 14.3 3 6.9 10.4a5 5 0 0 1 1.4 1.8H15V14H1v-1.8Zm-7.4 10.2-.4.4h1.2a3 3 0 0 0-.8-.4Z",
);
/** Four panes, and a plus between them. */
export const SvgViewLayouts = createSolidIcon(
  "M2 0h12a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H2a2 2 0 0 1-2-2V2a2 2 0 0 1 2-2Z",
  "M2 1.2h5.4v2.6h1.2V1.2H14a.8.8 0 0 1 .8.8v5.4h-2.6v1.2h2.6V14a.8.8 0 0 1-.8.8H8.6v-2.6H7.4v2.6H2a.8.8 0 0 1-.8-.8V8.6h2.6V7.4H1.2V2A.8.8 0 0 1 2 1.2Z",
  "M7.4 5.2h1.2v2.2h2.2v1.2H8.6v2.2H7.4V8.6H5.2V7.4h2.2Z",
);

/**
 * Runs clockwise and fills the whole 16 units.
 */
const circle = "M8 0a8 8 0 1 1 0 16A8 8 0 0 1 8 0Z";
/**
 * Runs anticlockwise, against `circle`, so in one path with it the middle stays empty under either
 * fill rule. The radius of 6.7 within 8 leaves a ring 1.3 thick.
 */
const circleHole = "M8 1.3a6.7 6.7 0 1 0 0 13.4A6.7 6.7 0 0 0 8 1.3Z";
const octagon = "M4.7 0h6.6L16 4.7v6.6L11.3 16H4.7L0 11.3V4.7Z";
/**
 * Runs against `octagon`, for the same reason as `circleHole` runs against `circle`.
 */
const octagonHole = "M5.2 1.3 1.3 5.2v5.6l3.9 3.9h5.6l3.9-3.9V5.2l-3.9-3.9Z";
const triangle = "M7.1 1.5a1 1 0 0 1 1.8 0l6.5 12A1 1 0 0 1 14.5 15h-13a1 1 0 0 1-.9-1.5Z";
/**
 * A bar from 3.6 to 8.8 and a square point from 10.4 to 12.2, both centred on x 8.
 */
const exclamation = "M7.1 3.6h1.8v5.2H7.1ZM7.1 10.4h1.8v1.8H7.1Z";
const bar = "M3.8 7.1h8.4v1.8H3.8Z";
const check = "M3.6 8.3 4.9 7l2.2 2.2 4.1-4.3 1.3 1.3-5.4 5.6Z";
/**
 * Not `exclamation` turned over: the point is at 3.8 to 5.6 and the stem at 6.9 to 12.2.
 */
const letterI = "M7.1 3.8h1.8v1.8H7.1ZM7.1 6.9h1.8v5.3H7.1Z";
const question =
  "M5.3 6.2c0-1.6 1.1-2.7 2.8-2.7 1.5 0 2.6 1 2.6 2.3 0 1-.5 1.6-1.3 2.2-.6.4-.7.7-.7 1.3v.2H7.1v-.4c0-1 .3-1.6 1.1-2.2.6-.4.8-.7.8-1.1 0-.5-.4-.8-.9-.8-.6 0-1 .4-1 1.2ZM7 10.6h1.8v1.8H7Z";

/**
 * In one path with the even-odd rule, a point of the mark lies within two outlines here, circle
 * and check, and is left empty: the background shows through.
 */
export const SvgStatusSuccess = createSolidIcon(circle, check);
/**
 * With the hole added, a point of the mark lies within three outlines and is filled. So the same
 * `check` serves both forms, and a hollow icon needs all three pieces.
 */
export const SvgStatusSuccessHollow = createSolidIcon(circle, circleHole, check);
export const SvgInfoCircular = createSolidIcon(circle, letterI);
export const SvgInfoCircularHollow = createSolidIcon(circle, circleHole, letterI);
export const SvgHelpCircular = createSolidIcon(circle, question);
export const SvgHelpCircularHollow = createSolidIcon(circle, circleHole, question);
/**
 * Has its own mark, because a triangle is narrow at the top: the bar starts at 5.6, where that of
 * `exclamation` starts at 3.6.
 */
export const SvgStatusWarning = createSolidIcon(triangle, "M7.1 5.6h1.8v4.6H7.1ZM7.1 11.4h1.8v1.8H7.1Z");
export const SvgStatusError = createSolidIcon(octagon, exclamation);
export const SvgStatusErrorHollow = createSolidIcon(octagon, octagonHole, exclamation);
export const SvgStatusRejected = createSolidIcon(octagon, bar);
export const SvgStatusRejectedHollow = createSolidIcon(octagon, octagonHole, bar);
export const SvgImportantSmall = createSolidIcon("M6.9 3h2.2v6H6.9ZM6.9 10.8h2.2V13H6.9Z");
export const SvgCheckmarkSmall = createSolidIcon("m3 8.2 1.4-1.4 2.4 2.4 4.9-5 1.4 1.4L6.8 12Z");

/**
 * The body spans 1 to 11, and the lens widens from there to x 15.
 */
const camera = "M1 5h9a1 1 0 0 1 1 1v1.6L15 5v7l-4-2.6V12a1 1 0 0 1-1 1H1Z";
/**
 * Two circles of radius 1.6 that end at y 4.2, above the body's top at 5. As they don't overlap
 * it, they stay filled under either fill rule.
 */
const reels = "M1.2 2.6a1.6 1.6 0 1 0 3.2 0a1.6 1.6 0 1 0-3.2 0ZM6 2.6a1.6 1.6 0 1 0 3.2 0a1.6 1.6 0 1 0-3.2 0Z";
export const SvgCameraAnimation = createSolidIcon(camera, reels);
/**
 * The two strings can be joined because `reels` begins with an absolute `M`. As one path they fade
 * evenly; the slash is a path of its own to keep its full strength.
 */
export const SvgCameraAnimationDisabled = createIcon(
  <>
    <path opacity={0.5} d={camera + reels} />
    <path d="m1.7.6 13.7 13.7-1.1 1.1L.6 1.7Z" />
  </>,
);

/** A box seen from a corner. */
export const SvgModel = createIcon(
  <>
    <path fillRule="evenodd" d="m8 .5 7 3.7v7.6l-7 3.7-7-3.7V4.2Zm0 1.3L2.2 4.9v6.2L8 14.2l5.8-3.1V4.9Z" />
    <path opacity={0.33} d="m1.9 4.1 6.1 3.2 6.1-3.2.6 1L8.6 8.4v6.7H7.4V8.4L1.3 5.1Z" />
  </>,
);

/**
 * Lays a filled shape for the pressed part over lucide's outline of a mouse. The path must be in
 * the 16 units of the icon, not in lucide's 24.
 */
const mouse = (pressed: string) =>
  createIcon(
    <>
      <Mouse size={16} color="inherit" strokeWidth={1.75} />
      <path d={pressed} />
    </>,
  );
/**
 * Ends at x 7.4, and the right button starts at 8.6, so the line between the buttons stays free.
 */
export const SvgMouseClickLeft = mouse("M3.6 6.6V6a4 4 0 0 1 3.8-4.3v4.9Z");
/**
 * The left button mirrored about x 8: 3.6 becomes 12.4, and the arc's sweep flag turns from 1 to
 * 0.
 */
export const SvgMouseClickRight = mouse("M12.4 6.6V6a4 4 0 0 0-3.8-4.3v4.9Z");
export const SvgMouseClickWheel = mouse("M7 3.4h2v4H7Z");
