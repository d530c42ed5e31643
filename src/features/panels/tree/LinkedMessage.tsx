export interface LinkedMessageProps {
  /** May have one link in it, "Show <link>all</link>". */
  readonly message: string;
  readonly onClick?: () => void;
}

/** A text in which people can click something. */
export function LinkedMessage({ message, onClick }: LinkedMessageProps) {
  const { before, link, after } = /^(?<before>.*?)<link>(?<link>.*)<\/link>(?<after>.*)$/s.exec(message)?.groups ?? {};
  if (link === undefined) return message;
  return (
    <>
      {before}
      <button type="button" className="tw-link" onClick={onClick}>
        {link}
      </button>
      {after}
    </>
  );
}
