import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles, type YawPitchRollProps } from "#geometry/matrices/YawPitchRollAngles.ts";
import { TextBlock, type TextBlockProps } from "./TextBlock.ts";
import type { TextLeaderStyleProps } from "./TextStyleSettings.ts";

/** The point of a text's box that stands where the annotation is placed. */
export interface TextAnnotationAnchor {
  readonly vertical: "top" | "middle" | "bottom";
  readonly horizontal: "left" | "center" | "right";
}

/** Where a leader leaves the text. */
export type LeaderAttachment =
  | { readonly mode: "Nearest" }
  /** At a fraction of one of the frame's curves. */
  | { readonly mode: "KeyPoint"; readonly curveIndex: number; readonly fraction: number };

/** A line from a text to what it is about. */
export interface TextAnnotationLeader {
  /** At the thing, in the coordinates of the element. */
  readonly startPoint: Point3d;
  readonly attachment: LeaderAttachment;
  readonly styleOverrides?: Partial<TextLeaderStyleProps>;
  /** On the way to the text. */
  readonly intermediatePoints?: readonly Point3d[];
}

export interface TextAnnotationLeaderProps {
  readonly startPoint: XYZProps;
  readonly attachment: LeaderAttachment;
  readonly styleOverrides?: Partial<TextLeaderStyleProps> | undefined;
  readonly intermediatePoints?: readonly XYZProps[];
}

export interface TextAnnotationProps {
  readonly textBlock?: TextBlockProps;
  readonly offset?: XYZProps;
  readonly orientation?: YawPitchRollProps;
  readonly anchor?: TextAnnotationAnchor;
  readonly leaders?: readonly TextAnnotationLeaderProps[];
}

export interface TextAnnotationCreateArgs {
  readonly textBlock?: TextBlock;
  readonly offset?: Point3d;
  readonly orientation?: YawPitchRollAngles;
  readonly anchor?: TextAnnotationAnchor;
  readonly leaders?: TextAnnotationLeader[];
}

/** A formatted text at a place, with leaders to what it is about. */
export class TextAnnotation {
  textBlock: TextBlock;
  /** From the place of the element to the anchor. */
  offset: Point3d;
  /** In drawings, only the yaw counts. */
  orientation: YawPitchRollAngles;
  anchor: TextAnnotationAnchor;
  leaders: TextAnnotationLeader[] | undefined;

  private constructor(args: TextAnnotationCreateArgs) {
    this.textBlock = args.textBlock ?? TextBlock.create();
    this.offset = args.offset ?? Point3d.createZero();
    this.orientation = args.orientation ?? new YawPitchRollAngles();
    this.anchor = args.anchor ?? { vertical: "top", horizontal: "left" };
    this.leaders = args.leaders;
  }

  /** Keeps the objects that are given. */
  static create(args: TextAnnotationCreateArgs = {}): TextAnnotation {
    return new TextAnnotation(args);
  }

  static fromJSON(props: TextAnnotationProps = {}): TextAnnotation {
    const { textBlock, offset, orientation, anchor, leaders } = props;
    return new TextAnnotation({
      ...(textBlock && { textBlock: TextBlock.create(textBlock) }),
      ...(offset && { offset: Point3d.fromJSON(offset) }),
      ...(orientation && { orientation: YawPitchRollAngles.fromJSON(orientation) }),
      ...(anchor && { anchor: { ...anchor } }),
      ...(leaders && { leaders: leaders.map(leaderFromJSON) }),
    });
  }

  /** @param boundingBox around the text, in its own coordinates */
  computeAnchorPoint({ low, high }: Range3d): Point3d {
    const { vertical, horizontal } = this.anchor;
    const x = { left: low.x, center: (low.x + high.x) / 2, right: high.x }[horizontal] ?? low.x;
    const y = { top: high.y, middle: (low.y + high.y) / 2, bottom: low.y }[vertical] ?? high.y;
    return Point3d.create(x, y, 0);
  }

  /**
   * From the coordinates of the text to those of the element.
   * @param boundingBox around the text, in its own coordinates
   * @param scaleFactor how much larger the text is than on paper
   */
  computeTransform(boundingBox: Range3d, scaleFactor: number = 1): Transform {
    const matrix = this.orientation.toMatrix3d();
    matrix.scaleColumnsInPlace(scaleFactor, scaleFactor, scaleFactor);
    const anchorPoint = this.computeAnchorPoint(boundingBox);
    matrix.multiplyXYZtoXYZ(anchorPoint, anchorPoint);
    return Transform.createOriginAndMatrix(this.offset.minus(anchorPoint), matrix);
  }

  areLeadersEqual(
    leadersA: readonly TextAnnotationLeader[] | undefined,
    leadersB: readonly TextAnnotationLeader[] | undefined,
  ): boolean {
    if (leadersA === leadersB) return true;
    return (
      leadersA !== undefined &&
      leadersA.length === leadersB?.length &&
      leadersA.every((leader, i) => isSameLeader(leader, leadersB[i]))
    );
  }

  equals(other: TextAnnotation): boolean {
    return (
      this.anchor.horizontal === other.anchor.horizontal &&
      this.anchor.vertical === other.anchor.vertical &&
      this.orientation.isAlmostEqual(other.orientation) &&
      this.offset.isAlmostEqual(other.offset) &&
      this.textBlock.equals(other.textBlock) &&
      this.areLeadersEqual(this.leaders, other.leaders)
    );
  }

  toJSON(): TextAnnotationProps {
    const { textBlock, offset, orientation, anchor, leaders } = this;
    const isTopLeft = anchor.vertical === "top" && anchor.horizontal === "left";
    return {
      textBlock: textBlock.toJSON(),
      ...(!offset.isExactEqual({ x: 0, y: 0, z: 0 }) && { offset: offset.toJSON() }),
      ...(!orientation.isIdentity() && { orientation: orientation.toJSON() }),
      ...(!isTopLeft && { anchor: { ...anchor } }),
      ...(leaders && { leaders: leaders.map(leaderToJSON) }),
    };
  }
}

function leaderFromJSON({ startPoint, attachment, styleOverrides, intermediatePoints }: TextAnnotationLeaderProps) {
  return {
    startPoint: Point3d.fromJSON(startPoint),
    attachment,
    ...(styleOverrides && { styleOverrides }),
    ...(intermediatePoints && { intermediatePoints: intermediatePoints.map((point) => Point3d.fromJSON(point)) }),
  };
}

function leaderToJSON({ startPoint, attachment, styleOverrides, intermediatePoints }: TextAnnotationLeader) {
  return {
    startPoint: startPoint.toJSON(),
    attachment,
    ...(styleOverrides && { styleOverrides }),
    ...(intermediatePoints && { intermediatePoints: intermediatePoints.map((point) => point.toJSON()) }),
  };
}

function isSameLeader(a: TextAnnotationLeader, b: TextAnnotationLeader): boolean {
  const [pointsA = [], pointsB = []] = [a.intermediatePoints, b.intermediatePoints];
  return (
    a.startPoint.isAlmostEqual(b.startPoint) &&
    JSON.stringify(a.attachment) === JSON.stringify(b.attachment) &&
    JSON.stringify(a.styleOverrides) === JSON.stringify(b.styleOverrides) &&
    pointsA.length === pointsB.length &&
    pointsA.every((point, i) => point.isAlmostEqual(pointsB[i]))
  );
}
