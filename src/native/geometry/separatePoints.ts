import type { GeometryStreamEntryProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";

/**
 * Moves points out of bags of curves, into a piece of their own after the bag: a `BagOfCurves` can't hold them. Streams
 * without such bags are returned as they are.
 */
export function separatePoints(stream: GeometryStreamProps): GeometryStreamProps {
  return stream.some((entry) => entry?.bagOfCurves) ? stream.flatMap(separateEntry) : stream;
}

function separateEntry(entry: GeometryStreamEntryProps): GeometryStreamEntryProps[] {
  const curves: GeometryProps[] = [];
  const points: NonNullable<GeometryProps["point"]>[] = [];
  // Bags within the bag are appended while the loop runs.
  const bags = [entry?.bagOfCurves];
  for (const bag of bags) {
    if (!Array.isArray(bag)) continue;
    for (const member of bag as readonly GeometryProps[]) {
      if (member?.bagOfCurves) bags.push(member.bagOfCurves);
      else if (Array.isArray(member?.pointString)) for (const point of member.pointString) points.push(point);
      else if (member?.point) points.push(member.point);
      else curves.push(member);
    }
  }
  if (points.length === 0) return [entry];
  return curves.length > 0 ? [{ bagOfCurves: curves }, { pointString: points }] : [{ pointString: points }];
}
