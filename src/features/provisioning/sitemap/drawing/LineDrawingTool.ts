import { QoEvent } from "#core/events/QoEvent.ts";
import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import { hasCrossingEdges } from "./hasCrossingEdges.ts";

export type DrawingMode = "Polygon" | "Rectangle";

export interface Pixel {
  readonly x: number;
  readonly y: number;
}

/** A step that can be undone. */
type DrawingAction =
  | { readonly type: "Add" }
  | { readonly type: "CompletePolygon" }
  | { readonly type: "Move"; readonly index: number; readonly previous: Position }
  | { readonly type: "Clear"; readonly previous: readonly Position[] }
  | { readonly type: "Set"; readonly previous: readonly Position[] };

/** All that a drawing is, to go on with it later. */
export interface DrawingState {
  readonly mode: DrawingMode;
  readonly coordinates: readonly Position[];
  readonly history: readonly DrawingAction[];
}

/** Pixels. A click this near to the first or the last corner closes a polygon. */
export const snapDistance = 10;

/**
 * A polygon or a rectangle that is drawn corner by corner, and changed afterwards. As soon as it has a position its ring is
 * closed: the last position is the first one. What would make edges cross is refused.
 */
export class LineDrawingTool {
  /** Raised after each change. */
  readonly onDrawingChanged = new QoEvent();
  private readonly toPixel: (position: Position) => Pixel;
  private drawingMode: DrawingMode = "Polygon";
  private coordinates: readonly Position[] = [];
  private history: readonly DrawingAction[] = [];

  constructor(toPixel: (position: Position) => Pixel) {
    this.toPixel = toPixel;
  }

  get mode(): DrawingMode {
    return this.drawingMode;
  }

  get canUndo(): boolean {
    return this.history.length > 0;
  }

  get state(): DrawingState {
    return { mode: this.drawingMode, coordinates: this.coordinates, history: this.history };
  }

  restore({ mode, coordinates, history }: DrawingState): void {
    this.drawingMode = mode;
    this.coordinates = coordinates;
    this.history = history;
    this.onDrawingChanged.raiseEvent();
  }

  GetCoordinates(): readonly Position[] {
    return this.coordinates;
  }

  /** Replaces the whole drawing, which is complete then. This can't be undone. */
  SetCoordinates(coordinates: readonly Position[]): void {
    this.coordinates = close(coordinates);
    this.history = [];
    this.onDrawingChanged.raiseEvent();
  }

  /** Starts again, with the other shape. */
  setMode(mode: DrawingMode): void {
    if (mode === this.drawingMode) return;
    this.drawingMode = mode;
    this.SetCoordinates([]);
  }

  IsComplete(): boolean {
    const { coordinates, drawingMode, history } = this;
    if (coordinates.length === 0) return false;
    const last = history.at(-1)?.type;
    if (last === undefined) return true;
    return drawingMode === "Rectangle" ? coordinates.length > 2 : last === "CompletePolygon" || last === "Move";
  }

  /**
   * Adds a corner, or closes the polygon if the position is near its first or last corner, in pixels. Returns whether that was
   * possible: edges may not cross.
   */
  addCorner(position: Position, distance = snapDistance): boolean {
    if (this.IsComplete()) return true;
    if (this.drawingMode === "Rectangle") return this.addRectangleCorner(position);
    if (this.IsPolygonTryingToComplete(position, distance)) return this.completePolygon();
    const corners = this.coordinates.slice(0, -1);
    // The second half of a double click.
    const last = corners.at(-1);
    if (last && this.isNear(last, position, distance)) return true;
    if (hasCrossingEdges([...corners, position])) return false;
    return this.change([...corners, position], { type: "Add" });
  }

  /** Closes a polygon with three corners or more. Returns whether that was possible. */
  completePolygon(): boolean {
    if (this.IsComplete()) return true;
    if (this.drawingMode !== "Polygon" || this.coordinates.length < 4) return false;
    return !hasCrossingEdges(this.coordinates) && this.change(this.coordinates, { type: "CompletePolygon" });
  }

  /** Moves a corner of a complete drawing. The opposite corner of a rectangle stays. Returns whether that was possible. */
  moveCorner(index: number, position: Position): boolean {
    return this.drawingMode === "Rectangle"
      ? this.CommitMovingRectangleCoordinate(index, position)
      : this.CommitMovingPolygonCoordinate(index, position);
  }

  clear(): void {
    if (this.coordinates.length > 0) this.change([], { type: "Clear", previous: this.coordinates });
  }

  undo(): void {
    const action = this.history.at(-1);
    if (!action) return;
    this.history = this.history.slice(0, -1);
    if (action.type === "Add") this.coordinates = close(this.coordinates.slice(0, -2));
    else if (action.type === "Move") this.coordinates = replaceCorner(this.coordinates, action.index, action.previous);
    else if (action.type !== "CompletePolygon") this.coordinates = action.previous;
    this.onDrawingChanged.raiseEvent();
  }

  /** Whether a click there would close the polygon. */
  IsPolygonTryingToComplete(position: Position, distance = snapDistance): boolean {
    if (this.drawingMode !== "Polygon" || this.coordinates.length < 4) return false;
    return [this.coordinates[0], this.coordinates[this.coordinates.length - 2]].some((corner) =>
      this.isNear(corner, position, distance),
    );
  }

  /** Returns the ring as it would be with a corner at the position. */
  getPreview(position: Position): readonly Position[] {
    if (this.IsComplete() || this.IsPolygonTryingToComplete(position)) return this.coordinates;
    if (this.drawingMode === "Polygon") return close([...this.coordinates.slice(0, -1), position]);
    return this.coordinates.length === 0 ? [position] : GetRectangleCoordinates(this.coordinates[0], position);
  }

  private isNear(corner: Position, position: Position, distance: number): boolean {
    const [{ x, y }, pointer] = [this.toPixel(corner), this.toPixel(position)];
    return Math.hypot(pointer.x - x, pointer.y - y) <= distance;
  }

  private CommitMovingPolygonCoordinate(index: number, position: Position): boolean {
    const moved = replaceCorner(this.coordinates, index, position);
    return !hasCrossingEdges(moved) && this.change(moved, { type: "Move", index, previous: this.coordinates[index] });
  }

  private CommitMovingRectangleCoordinate(index: number, position: Position): boolean {
    return this.setRectangle(this.coordinates[(index + 2) % 4], position);
  }

  private addRectangleCorner(position: Position): boolean {
    if (this.coordinates.length === 0) return this.change([position], { type: "Add" });
    return this.setRectangle(this.coordinates[0], position);
  }

  private setRectangle(root: Position, opposing: Position): boolean {
    if (root[0] === opposing[0] || root[1] === opposing[1]) return false;
    return this.change(GetRectangleCoordinates(root, opposing), { type: "Set", previous: this.coordinates });
  }

  private change(coordinates: readonly Position[], action: DrawingAction): true {
    this.coordinates = close(coordinates);
    this.history = [...this.history, action];
    this.onDrawingChanged.raiseEvent();
    return true;
  }
}

/** Returns the closed ring of a rectangle with these two opposite corners. */
function GetRectangleCoordinates(root: Position, opposing: Position): readonly Position[] {
  return [root, [opposing[0], root[1]], opposing, [root[0], opposing[1]], root];
}

function close(coordinates: readonly Position[]): readonly Position[] {
  const [first] = coordinates;
  const last = coordinates.at(-1);
  if (!first || !last) return [];
  const isClosed = coordinates.length > 1 && first[0] === last[0] && first[1] === last[1];
  return isClosed ? coordinates : [...coordinates, first];
}

/** The first corner closes the ring, too. */
function replaceCorner(ring: readonly Position[], index: number, position: Position): readonly Position[] {
  const moved = ring.with(index, position);
  return index === 0 ? moved.with(-1, position) : moved;
}
