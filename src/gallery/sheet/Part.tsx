import type { ReactNode } from 'react';

/** A part of the sheet. `columns` is its width, out of twelve. */
export const Part = ({ title, columns, children }: { title: string; columns: number; children: ReactNode }) => (
  <section className="sheet__part" style={{ gridColumn: `span ${columns}` }}>
    <h2>{title}</h2>
    {children}
  </section>
);

export const Line = ({ legend, children }: { legend: string; children: ReactNode }) => (
  <div className="line">
    <span className="legend">{legend}</span>
    {children}
  </div>
);

/** Shows a state without a real pointer or focus. `src/look` has a class for each. */
export type Shown = { className?: string; disabled?: boolean };

const SHOWN: Record<string, Shown> = {
  'At rest': {},
  Pointer: { className: 'is-hover' },
  Pressed: { className: 'is-press' },
  Focus: { className: 'is-focus' },
  Disabled: { disabled: true },
};

type MatrixProps = {
  states: readonly string[];
  /** Each row shows one control in every state. `more` fills the columns that are not in `SHOWN`. */
  rows: Record<string, { draw: (shown: Shown) => ReactNode; more?: ReactNode }>;
};

export const Matrix = ({ states, rows }: MatrixProps) => (
  <table className="matrix">
    <thead>
      <tr>
        <td />
        {states.map((state) => (
          <th key={state} className="legend">
            {state}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>
      {Object.entries(rows).map(([name, { draw, more }]) => (
        <tr key={name}>
          <th className="legend">{name}</th>
          {states.map((state) => (
            <td key={state}>{SHOWN[state] ? draw(SHOWN[state]) : more}</td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);
