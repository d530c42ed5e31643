import type { AnalysisStyle } from "#common/display/AnalysisStyle.ts";
import type {
  AuxChannelProps,
  AuxChannelTable,
  QuantizedAuxChannelProps,
} from "#common/render/table/AuxChannelTable.ts";
import type { GlContext } from "#frontend/webgl/gl/GlContext.ts";
import { DataTexture, texelFormats } from "#frontend/webgl/gl/TextureHandle.ts";

/** Between which two moments of a channel a mesh is. */
export interface AnimParams {
  /** Where the values of both moments begin. */
  readonly index0: number;
  readonly index1: number;
  /** From 0 at the first moment to 1 at the second one. */
  readonly fraction: number;
}

/** Returns where a channel is when that part of its time, from 0 to 1, has gone by. */
export function computeAnimParams({ inputs, indices }: AuxChannelProps, fraction: number): AnimParams {
  const last = inputs.length - 1;
  const input = fraction * inputs[last];
  // Before its first moment a mesh is as it is then.
  if (input < inputs[0]) return { index0: indices[0], index1: indices[0], fraction: 0 };
  for (let i = 0; i < last; i++) {
    if (input >= inputs[i + 1]) continue;
    const part = (input - inputs[i]) / (inputs[i + 1] - inputs[i]);
    return { index0: indices[i], index1: indices[i + 1], fraction: part };
  }
  return { index0: indices[last], index1: indices[last], fraction: 0 };
}

/** A channel at one moment. Its values are `origin` and `step` times what is stored. */
export interface AnimatedChannel extends AnimParams {
  readonly origin: readonly number[];
  readonly step: readonly number[];
}

/** What an analysis style makes of a mesh at one moment. */
export interface MeshAnimation {
  readonly lookup: AuxLookup;
  readonly displacement: AnimatedChannel | undefined;
  readonly normals: AnimParams | undefined;
  readonly scalar: AnimatedChannel | undefined;
}

/** The animation channels of a mesh on the graphics card. */
export class AuxLookup {
  readonly table: AuxChannelTable;
  readonly texture: DataTexture;

  constructor(context: GlContext, table: AuxChannelTable) {
    this.table = table;
    this.texture = new DataTexture(context, table.width, table.height, table.data, texelFormats.rgba8ui);
  }

  /** Returns `undefined` when the style names none of the mesh's channels. */
  getAnimation(style: AnalysisStyle, fraction: number): MeshAnimation | undefined {
    const { displacements, normals, params } = this.table;
    const { displacement, scalar, normalChannelName } = style;
    const moved = displacements?.find(({ name }) => name === displacement?.channelName);
    const turned = normals?.find(({ name }) => name === normalChannelName);
    const colored = params?.find(({ name }) => name === scalar?.channelName);
    if (!moved && !turned && !colored) return undefined;
    return {
      lookup: this,
      displacement: moved && toAnimatedChannel(moved, fraction, displacement?.scale),
      normals: turned && computeAnimParams(turned, fraction),
      scalar: colored && toAnimatedChannel(colored, fraction),
    };
  }
}

function toAnimatedChannel(channel: QuantizedAuxChannelProps, fraction: number, scale = 1): AnimatedChannel {
  return {
    ...computeAnimParams(channel, fraction),
    origin: channel.qOrigin.map((value) => value * scale),
    step: channel.qScale.map((value) => (value === 0 ? 0 : scale / value)),
  };
}
