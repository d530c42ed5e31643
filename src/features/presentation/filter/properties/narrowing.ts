import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import type { ClassesOfSchema } from "#common/presentation/Ruleset.ts";
import { getVarnixMetadataProvider } from "#features/presentation/filter/definition/EntoMetadataProvider.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { InstanceFilterPropertyInfo } from "./InstanceFilterPropertyInfo.ts";

// Which properties go with the chosen classes, and which classes with a chosen property.

/** Returns the properties that instances of the classes have; `undefined` when these are all. */
export async function computePropertiesByClasses(
  properties: readonly InstanceFilterPropertyInfo[],
  classes: readonly ClassInfo[],
  varnix: VarnixConnection,
): Promise<InstanceFilterPropertyInfo[] | undefined> {
  const active = await findClassInfos(
    classes.map(({ id }) => id),
    varnix,
  );
  const found = properties.filter(({ sourceClassIds }) =>
    active.some((info) => sourceClassIds.some((id) => info.isDerivedFrom(id))),
  );
  return found.length === properties.length ? undefined : found;
}

/** Returns the classes whose instances have a property. */
export async function computeClassesByProperty(
  classes: readonly ClassInfo[],
  { sourceClassIds }: InstanceFilterPropertyInfo,
  varnix: VarnixConnection,
): Promise<readonly ClassInfo[]> {
  const sources = await findClassInfos(sourceClassIds, varnix);
  return sources.length === 0 ? classes : classes.filter(({ id }) => sources.some((source) => source.isBaseOf(id)));
}

async function findClassInfos(ids: readonly string[], varnix: VarnixConnection) {
  const provider = getVarnixMetadataProvider(varnix);
  const infos = await Promise.all(ids.map((id) => provider.getEntoClassInfo(id)));
  return infos.filter((info) => info !== undefined);
}

/** Names classes as rulesets do, by their schemas. */
export function createSchemaClasses(classes: readonly ClassInfo[]): ClassesOfSchema | ClassesOfSchema[] {
  const names = classes.map(({ name }) => name.split(/[.:]/));
  const schemas = Array.from(
    Map.groupBy(names, ([schemaName]) => schemaName),
    ([schemaName, group]) => ({
      schemaName,
      classNames: [...new Set(group.map(([, className]) => className))],
      arePolymorphic: true,
    }),
  );
  return schemas.length === 1 ? schemas[0] : schemas;
}
