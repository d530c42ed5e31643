import { Children, cloneElement, isValidElement, type ReactElement, type ReactNode } from "react";

export interface FoundHotKey {
  /** In capitals; absent when there is no tilde with a character after it. */
  readonly character?: string;
  /** The label without its tilde, and with the character underlined. */
  readonly node: ReactNode;
}

/** Finds the key that chooses an item of a menu: in its label, "Sa~ve", it follows a tilde. */
export const TildeFinder = {
  findAfterTilde(label: ReactNode): FoundHotKey {
    if (typeof label === "string") return findInText(label);
    if (Array.isArray(label)) {
      const found = label.map(TildeFinder.findAfterTilde);
      const index = found.findIndex(({ character }) => character !== undefined);
      if (index < 0) return { node: label };
      const node = [...label.slice(0, index), found[index].node, ...label.slice(index + 1)];
      return { character: found[index].character, node: Children.toArray(node) };
    }
    if (isValidElement<{ children?: ReactNode }>(label) && label.props.children) {
      const { character, node } = TildeFinder.findAfterTilde(label.props.children);
      if (character !== undefined) return { character, node: cloneElement(label as ReactElement, undefined, node) };
    }
    return { node: label };
  },
};

function findInText(label: string): FoundHotKey {
  const index = label.indexOf("~");
  const character = index < 0 ? undefined : label[index + 1];
  if (character === undefined) return { node: label };
  const node = (
    <>
      {label.slice(0, index)}
      <u>{character}</u>
      {label.slice(index + 2)}
    </>
  );
  return { character: character.toUpperCase(), node };
}
