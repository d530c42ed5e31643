/** Where the models of a project can be kept. */
export const dataCenters = ["europe", "northAmerica", "asia", "australia"] as const;
export type DataCenterId = (typeof dataCenters)[number];

const continents: Readonly<Record<string, DataCenterId>> = {
  America: "northAmerica",
  Asia: "asia",
  Indian: "asia",
  Australia: "australia",
  Pacific: "australia",
};

/** The one nearest to a time zone. */
export function getDefaultDataCenter(timezone: string): DataCenterId {
  return continents[timezone.split("/")[0]] ?? "europe";
}
