import { type ReactNode, useEffect, useId, useRef } from 'react';

type FeaturePageProps = {
  /** The section that the page belongs to. It is not shown. */
  eyebrow: string;
  title: string;
  description: string;
  /** Hides the page's title, because the dialog has the same one. */
  isNamedByDialog?: boolean;
  children: ReactNode;
};

/** The frame of every page of the hub. */
export const FeaturePage = ({ eyebrow, title, description, isNamedByDialog = false, children }: FeaturePageProps) => {
  const id = useId();
  const page = useRef<HTMLElement>(null);
  // The button that opened this page is gone, and the keyboard focus with it. Put the focus on this page.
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
