import { type ReactNode, useId } from 'react';

type FeaturePageProps = {
  /** What the page belongs to. Not shown. */
  eyebrow: string;
  title: string;
  description: string;
  children: ReactNode;
};

/** The frame of every page of the hub. */
export const FeaturePage = ({ eyebrow, title, description, children }: FeaturePageProps) => {
  const id = useId();
  return (
    <section className="feature" aria-labelledby={id}>
      <header data-context={eyebrow}>
        <h3 className="feature__title" id={id}>
          {title}
        </h3>
        <p className="note">{description}</p>
      </header>
      {children}
    </section>
  );
};
