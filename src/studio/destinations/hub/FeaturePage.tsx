import { type ReactNode, useEffect, useId, useRef } from 'react';

type FeaturePageProps = {
  /** What the page belongs to. Not shown. */
  eyebrow: string;
  title: string;
  description: string;
  /** The dialog around it has the same title. */
  isNamedByDialog?: boolean;
  children: ReactNode;
};

/** The frame of every page of the hub. */
export const FeaturePage = ({ eyebrow, title, description, isNamedByDialog = false, children }: FeaturePageProps) => {
  const id = useId();
  const page = useRef<HTMLElement>(null);
  // The button that led here has gone with the page before, and the keyboard's place with it.
  useEffect(() => {
    const first = page.current?.querySelector<HTMLElement>('[data-first-focus]') ?? page.current;
    first?.focus({ preventScroll: true });
  }, []);
  return (
    <section ref={page} className="feature" aria-labelledby={id} tabIndex={-1}>
      <header data-context={eyebrow}>
        <h3 className={isNamedByDialog ? 'hidden-text' : 'feature__title'} id={id}>
          {title}
        </h3>
        <p className="note">{description}</p>
      </header>
      {children}
    </section>
  );
};
