/*
 * Shows network, upload and dropped frames as three terms, each with its latest figure and, where
 * a history is passed, a curve. The card hands the sample to the formatters, and Term takes the
 * finished text apart again into figure and unit. The card also decides what is wrong, while Term
 * turns that into the alert mark and the advice.
 */
import { Curve } from '../../../ui';
import type { StreamHistory } from '../../broadcast';
import {
  areDropsVisible,
  formatDroppedFrames,
  formatNetwork,
  formatUploadRate,
  type NetworkHealth,
} from './cardFigures';

/** The latest measurement of the outgoing stream. */
export type StreamSample = {
  frame?: number;
  drop?: number;
  /**
   * Only picks which advice is given. It does not raise the alert by itself.
   */
  isLineTooSlow?: boolean;
  bitrateKbps?: number;
  updatedAt?: number | null;
};

type StreamHealthCardProps = {
  isVero: boolean;
  networkHealth: NetworkHealth;
  metrics: StreamSample;
  history?: StreamHistory;
};

const UPLOAD_MEANS = 'Your upload right now.';
const DROPPED_MEANS = 'Frames that viewers did not receive because the connection or this computer was too slow.';
/** One line each: where the three terms just fit, a second would be out of view. */
const STUTTERS = 'The picture stutters. Close other programs.';
const SLOW_UPLOAD = 'Upload too slow. Stop other uploads.';

/** Leaves room above the highest value, and below zero for the minute marks. */
const rangeOf = (values: readonly number[]): [number, number] => {
  // The 0.1 keeps the range from shrinking to nothing when all values are 0, and replaces the
  // -Infinity that Math.max gives for an empty list. A highest value of 10 gives -3 to 12.
  const highest = Math.max(...values, 0.1);
  return [-0.3 * highest, 1.2 * highest];
};

type TermProps = {
  name: string;
  text: string;
  tip?: string;
  curve?: readonly number[];
  isWrong?: boolean;
  advice?: string;
};

/**
 * Text that does not begin with a number, such as "Offline" or "-", fails the pattern and is shown
 * whole, without a unit. "<0.1 Mbps" becomes "<0.1" and "Mbps".
 */
const Term = ({ name, text, tip, curve, isWrong = false, advice }: TermProps) => {
  // Splits "2.5 Mbps" into figure and unit.
  const [, value = text, unit] = /^(<?[\d.]+)\s*(.+)$/.exec(text) ?? [];
  return (
    <div className="health__item" data-tip={tip} data-tally={isWrong ? 'alert' : undefined}>
      <dt>{name}</dt>
      <dd className="health__value">
        {value}
        {unit && <span className="legend">{unit}</span>}
      </dd>
      {curve && (
        <dd className="curve-place">
          <Curve values={curve} range={rangeOf(curve)} />
        </dd>
      )}
      {isWrong && advice && <dd className="health__advice note">{advice}</dd>}
    </div>
  );
};

/**
 * While isVero is false, upload and dropped frames get an empty curve instead of old values.
 * Without a history there is no curve at all.
 */
export const StreamHealthCard = ({ isVero, networkHealth, metrics, history }: StreamHealthCardProps) => (
  <dl className="health">
    <Term
      name="Network"
      text={formatNetwork(networkHealth)}
      curve={history?.latencyMs}
      isWrong={!networkHealth.online}
    />
    <Term
      name="Upload"
      text={formatUploadRate({ isVero, ...metrics })}
      tip={UPLOAD_MEANS}
      curve={history && (isVero ? history.bitrateKbps : [])}
    />
    <Term
      name="Dropped frames"
      text={formatDroppedFrames({ isVero, ...metrics })}
      tip={DROPPED_MEANS}
      curve={history && (isVero ? history.dropPercent : [])}
      isWrong={areDropsVisible({ isVero, ...metrics }, history?.dropPercent)}
      advice={metrics.isLineTooSlow ? SLOW_UPLOAD : STUTTERS}
    />
  </dl>
);
