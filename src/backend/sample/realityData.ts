import type { ContextRealityModelProps } from "#common/display/ContextRealityModels.ts";
import { RealityDataFormat, RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";

/** What was measured around the building, as the cloud service keeps it. The local services have it. */
export const sampleRealityData = {
  scan: { id: "6b1f7f0a-2f5d-4a39-9d55-1c8f0c4e7a01", name: "Scan of the site" },
  houses: { id: "6b1f7f0a-2f5d-4a39-9d55-1c8f0c4e7a02", name: "Neighbouring houses" },
} as const;

/** Shown by a display style to those who are signed in. */
export const sampleRealityModels: readonly ContextRealityModelProps[] = [
  createModel("scan", RealityDataFormat.TPC),
  createModel("houses", RealityDataFormat.ThreeDTile),
];

function createModel(name: keyof typeof sampleRealityData, format: RealityDataFormat): ContextRealityModelProps {
  const { id, name: label } = sampleRealityData[name];
  const rdSourceKey = { provider: RealityDataProvider.Pellora, format, id };
  return { tilesetUrl: "", name: label, realityDataId: id, rdSourceKey };
}
