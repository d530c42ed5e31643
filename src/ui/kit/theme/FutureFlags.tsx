import { createContext, type ReactNode, useContext, useMemo } from "react";

/** Switches for how the kit behaves. */
export type FutureFlags = Readonly<Record<string, boolean | undefined>>;

const FutureFlagsContext = createContext<FutureFlags | undefined>(undefined);

/** Lays flags over those of an outer provider. */
export function FutureFlagsProvider({
  value,
  children,
}: {
  readonly value?: FutureFlags;
  readonly children?: ReactNode;
}) {
  const outer = useContext(FutureFlagsContext);
  // An equal record that was made again redraws nobody.
  const text = JSON.stringify({ ...outer, ...value });
  const flags = useMemo(() => JSON.parse(text) as FutureFlags, [text]);
  return <FutureFlagsContext value={flags}>{children}</FutureFlagsContext>;
}

export function useFutureFlag(name: string): boolean | undefined {
  return useContext(FutureFlagsContext)?.[name];
}
