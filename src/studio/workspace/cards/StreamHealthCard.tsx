import { formatDroppedFrames, formatNetwork, formatUploadRate, type NetworkHealth } from './cardFigures';

/** The latest measurement of the outgoing stream. */
export type StreamSample = { frame?: number; drop?: number; bitrateKbps?: number; updatedAt?: number | null };

type StreamHealthCardProps = { isVero: boolean; networkHealth: NetworkHealth; metrics: StreamSample };

const UPLOAD_MEANS = 'Current adaptive upload rate. The broadcast output is normalized to the configured target.';

/** "2.5 Mbps" as a figure and its unit. */
const Figure = ({ text }: { text: string }) => {
  const [, value = text, unit] = /^(<?[\d.]+)\s*(.+)$/.exec(text) ?? [];
  return (
    <dd className="health__value">
      {value}
      {unit && <span className="legend">{unit}</span>}
    </dd>
  );
};

export const StreamHealthCard = ({ isVero, networkHealth, metrics }: StreamHealthCardProps) => (
  <dl className="health">
    <div className="health__item">
      <dt>Network</dt>
      <Figure text={formatNetwork(networkHealth)} />
    </div>
    <div className="health__item" data-tip={UPLOAD_MEANS}>
      <dt>Upload</dt>
      <Figure text={formatUploadRate({ isVero, ...metrics })} />
    </div>
    <div className="health__item">
      <dt>Dropped frames</dt>
      <Figure text={formatDroppedFrames({ isVero, ...metrics })} />
    </div>
  </dl>
);
