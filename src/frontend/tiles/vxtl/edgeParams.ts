/*
 * Converts the edges of a mesh between the form that the render system takes and the form that
 * travels between threads. Index tables are wrapped as `VertexIndices` on one side and are bare
 * data on the other, while polylines are a list of groups on one side and a single group on the
 * other.
 */
import type { EdgeParams } from "#common/render/table/EdgeParams.ts";
import type { PolylineStrip } from "#common/render/table/PolylineStrip.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import type { VxtlEdgeParams, VxtlPolyline } from "./VxtlDocument.ts";

/** Returns edges as the render system takes them. The arrays are the same. */
export function edgeParamsFromVxtl(params: VxtlEdgeParams): EdgeParams {
  const { segments, silhouettes, polylines, indexed, net, weight, linePixels, bodies } = params;
  // The group of polylines becomes a list of one, the only length that `edgeParamsToVxtl` turns
  // back into a group.
  return {
    segments: segments && { ...segments, indices: new VertexIndices(segments.indices) },
    silhouettes: silhouettes && { ...silhouettes, indices: new VertexIndices(silhouettes.indices) },
    polylines: polylines && [polylineFromVxtl(polylines)],
    indexed,
    net,
    weight,
    linePixels: linePixels as LinePixels,
    bodies,
  };
}

/** Returns edges as they travel between threads: without their lines when there are several groups of those. */
export function edgeParamsToVxtl(params: EdgeParams): VxtlEdgeParams {
  const { segments, silhouettes, polylines, indexed, net, weight, linePixels, bodies } = params;
  // An empty list of polylines is dropped like one with several groups; segments, silhouettes and
  // indexed edges still go along.
  return {
    segments: segments && { ...segments, indices: segments.indices.data },
    silhouettes: silhouettes && { ...silhouettes, indices: silhouettes.indices.data },
    polylines: polylines?.length === 1 ? polylineToVxtl(polylines[0]) : undefined,
    indexed,
    net,
    weight,
    linePixels,
    bodies,
  };
}

/**
 * `nextIndicesAndParams` passes through unwrapped, as it holds more than indices.
 */
export function polylineFromVxtl({ indices, prevIndices, nextIndicesAndParams }: VxtlPolyline): PolylineStrip {
  return {
    indices: new VertexIndices(indices),
    prevIndices: new VertexIndices(prevIndices),
    nextIndicesAndParams,
  };
}

export function polylineToVxtl({ indices, prevIndices, nextIndicesAndParams }: PolylineStrip): VxtlPolyline {
  return { indices: indices.data, prevIndices: prevIndices.data, nextIndicesAndParams };
}
