/*
 * Hands a schema context down to the components below through React context, made from a
 * connection by a function of the owner's choice.
 */
import { createContext, type ReactNode, useContext, useMemo } from "react";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";

export interface SchemaMetadataContextValue {
  readonly schemaContext: SchemaContext;
}

const SchemaMetadataContext = createContext<SchemaMetadataContextValue | undefined>(undefined);

export interface SchemaMetadataContextProviderProps {
  readonly varnix: VarnixConnection;
  readonly schemaContextProvider: (varnix: VarnixConnection) => SchemaContext;
  readonly children?: ReactNode;
}

/** Gives editors of quantities the schemas of a model, which say how its numbers are written. */
export function SchemaMetadataContextProvider({
  varnix,
  schemaContextProvider,
  children,
}: SchemaMetadataContextProviderProps) {
  // Made again when either input changes, so `schemaContextProvider` should keep its identity
  // between renders; an inline function would give all readers a new context each time.
  const value = useMemo(() => ({ schemaContext: schemaContextProvider(varnix) }), [varnix, schemaContextProvider]);
  return <SchemaMetadataContext value={value}>{children}</SchemaMetadataContext>;
}

/**
 * Gives `undefined` outside of a provider, which callers have to handle.
 */
export function useSchemaMetadataContext(): SchemaMetadataContextValue | undefined {
  return useContext(SchemaMetadataContext);
}
