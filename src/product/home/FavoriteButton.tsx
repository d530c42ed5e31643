import { FavoriteToggleButton } from "#features/provisioning/browser/FavoriteToggleButton.tsx";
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
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  return (
    <FavoriteToggleButton
      isFavorite={isFavorite}
      onAddToFavorites={() => setFavorite(kind, id, true)}
      onRemoveFromFavorites={() => setFavorite(kind, id, false)}
      addLabel={text("favorites.add", { name })}
      removeLabel={text("favorites.remove", { name })}
      disabled={isOffline}
      transparent={transparent}
    />
  );
}
