/*
 * Stateless building blocks for the content of a tool: the caller passes finished texts, values
 * and heights, and the markup follows from them alone. The lists use their names, titles or axis
 * texts as React keys, so these must differ within one list. `Facts` drops only undefined values;
 * null still leaves a row with its name. `MissingFeatures` puts each feature into a `PageSection`
 * and closes with an `EmptyState`.
 */
import type { ReactNode } from 'react';
import { Button } from '../controls/Button';
import { EmptyState } from './EmptyState';

/** The content of a tool. Its title is in the bar above. */
export const SurfacePage = ({ children }: { children: ReactNode }) => (
  <div className="surface-page scroll">{children}</div>
);

export const PageSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="page-section">
    <h3>{title}</h3>
    {children}
  </section>
);

/** A list of names and values. Undefined values are left out. */
export const Facts = ({ facts }: { facts: Record<string, ReactNode> }) => (
  <dl className="facts">
    {Object.entries(facts).map(
      ([name, value]) =>
        value !== undefined && (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ),
    )}
  </dl>
);

/**
 * `name` is both the visible term and the React key. Without `unit`, no element is rendered for
 * it.
 */
export type Figure = { name: string; value: string; unit?: string; note: string };

/** Large values that can be read at a glance. */
export const Figures = ({ figures }: { figures: readonly Figure[] }) => (
  <dl className="page-figures">
    {figures.map(({ name, value, unit, note }) => (
      <div key={name}>
        <dt className="note">{name}</dt>
        <dd>
          {value} {unit && <span className="legend">{unit}</span>}
        </dd>
        <dd className="legend">{note}</dd>
      </div>
    ))}
  </dl>
);

/**
 * React writes a plain number for `height` as pixels, so 40 becomes `40px`; scaling values to that
 * height is up to the caller.
 */
export type Bar = { key: number; heightPx: number; tip?: string };

/**
 * With the role `img`, screen readers take the figure as one picture, so `label` has to say what
 * the bars show.
 */
export const Bars = ({ label, bars, axis }: { label: string; bars: readonly Bar[]; axis: readonly string[] }) => (
  <figure role="img" aria-label={label}>
    <div className="bars">
      {bars.map(({ key, heightPx, tip }) => (
        <i key={key} style={{ height: heightPx }} title={tip} />
      ))}
    </div>
    <div className="bars__axis">
      {axis.map((text) => (
        <span key={text}>{text}</span>
      ))}
    </div>
  </figure>
);

export type MissingFeature = { title: string; text: string; action: string };

/** Features that this Studio does not have, with disabled buttons. */
export const MissingFeatures = ({
  features,
  title,
  text,
}: {
  features: MissingFeature[];
  /**
   * Heading of the status block after all features, not of a single one.
   */
  title: string;
  text: string;
}) => (
  <>
    {features.map((feature) => (
      <PageSection key={feature.title} title={feature.title}>
        <p className="note">{feature.text}</p>
        <div className="pair">
          <Button disabled>{feature.action}</Button>
        </div>
      </PageSection>
    ))}
    <div className="page-wide" role="status">
      <EmptyState title={title} text={text} />
    </div>
  </>
);
