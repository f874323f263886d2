import { type ReactNode, useId } from 'react';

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
  return (
    <section className="feature" aria-labelledby={id}>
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
