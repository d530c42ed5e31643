import type { ReactNode } from "react";

export interface SampleProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** One kind of control under its name. */
export function Sample({ title, children }: SampleProps) {
  return (
    <section aria-label={title}>
      <h2>{title}</h2>
      <div className="samples">{children}</div>
    </section>
  );
}
