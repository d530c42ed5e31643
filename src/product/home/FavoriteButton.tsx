/*
 * Connects the star to the stored favorites and to the reasons why it may be locked. One reason
 * both disables the button and is added to its labels, so the two can't disagree.
 */
import { FavoriteToggleButton } from "#features/provisioning/browser/FavoriteToggleButton.tsx";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { setFavorite, useFavorites } from "./favorites.ts";
import { text } from "./texts.ts";

export interface FavoriteButtonProps {
  readonly kind: "daxels" | "varnixs";
  readonly id: string;
  readonly name: string;
  readonly transparent?: boolean;
}

/** The star of a project or a model. */
export function FavoriteButton({ kind, id, name, transparent }: FavoriteButtonProps) {
  const isFavorite = useFavorites((favorites) => favorites[kind].has(id));
  // An unknown status, undefined, doesn't count as offline.
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  const isSignedIn = useAppState(({ user }) => user !== undefined);
  // Being offline comes first: someone offline and signed out is told of the connection.
  const reason = isOffline ? text("needsConnection") : isSignedIn ? undefined : text("needsSignIn");
  // Gives "label · reason", or just the label when there is no reason.
  const describe = (label: string) => [label, reason].filter(Boolean).join(" · ");
  return (
    <FavoriteToggleButton
      isFavorite={isFavorite}
      onAddToFavorites={() => setFavorite(kind, id, true)}
      onRemoveFromFavorites={() => setFavorite(kind, id, false)}
      addLabel={describe(text("favorites.add", { name }))}
      removeLabel={describe(text("favorites.remove", { name }))}
      disabled={reason !== undefined}
      transparent={transparent}
    />
  );
}
