/*
 * Shows a sign-in button while the app state holds no user, and otherwise a round-trip to signing
 * out: a button with the user's initials opens a menu with the name, the email and that action.
 */
import { useAppState } from "#product/state/useAppState.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { signIn, signOut } from "./account.ts";
import { text } from "./texts.ts";
import "./AccountMenu.css";

/** Shows who is signed in, and a menu to sign out. */
export function AccountMenu() {
  const user = useAppState((state) => state.user);
  if (!user)
    return (
      <Button styleType="borderless" onClick={signIn}>
        {text("signIn")}
      </Button>
    );
  // An email that already serves as the name isn't shown a second time in the menu.
  const name = user.displayName ?? user.email ?? user.id;
  return (
    <DropdownMenu
      menuItems={
        <>
          <div className="account-name">
            <b>{name}</b>
            {user.email !== name && user.email}
          </div>
          <MenuItem onClick={signOut}>{text("signOut")}</MenuItem>
        </>
      }
    >
      <button
        type="button"
        className="account-button"
        aria-label={text("account", { name })}
        title={name}
        data-initials={getInitials(name)}
      />
    </DropdownMenu>
  );
}

function getInitials(name: string): string {
  const words = name.split(/\s+/).filter(Boolean);
  // Takes the first character of the first and the last word: "north west hall" gives "NH",
  // "north" gives "N". Spreading the word keeps a character outside the basic plane whole.
  return [words[0], ...words.slice(1).slice(-1)]
    .map((word) => [...(word ?? "")][0] ?? "")
    .join("")
    .toLocaleUpperCase();
}
