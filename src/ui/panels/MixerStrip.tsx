import { type ComponentProps, type CSSProperties, type ReactNode, useRef } from 'react';
import { classes } from '../classes';
import { type RangeProps, useRange } from '../controls/range';
import { UNITY_FADER } from '../controls/unityFader';
import { type Level, Meter } from '../meters/Meter';

/** Marks of the scale by the place of the fader. */
const MARKS = [
  { at: 100, text: '+6' },
  { at: UNITY_FADER, text: '0' },
  { at: 62.5, text: '10' },
  { at: 50, text: '20' },
  { at: 25, text: '40' },
  { at: 0, text: '∞' },
];

const Scale = () => (
  <span className="scale" aria-hidden>
    {MARKS.map(({ at, text }) => (
      <i key={at} className={at === UNITY_FADER ? 'unity' : undefined} style={{ '--at': at } as CSSProperties}>
        {text}
      </i>
    ))}
  </span>
);

type MixerStripProps = ComponentProps<'section'> & {
  name: string;
  besideName?: ReactNode;
  /** Its lamp keys: mute, solo, monitor. */
  keys: ReactNode;
  fader: Omit<RangeProps, 'label'>;
  faderTip?: string;
  /** Read for each picture that is drawn, for the left and the right channel. */
  readLevel: (channel: number) => Level;
  isMaster?: boolean;
  isCurrent?: boolean;
  /** Nobody hears it: the word says why, as "Off air" or "Offline". */
  offBecause?: string | undefined;
};

export const MixerStrip = ({
  name,
  besideName,
  keys,
  fader,
  faderTip,
  readLevel,
  isMaster = false,
  isCurrent,
  offBecause,
  className,
  children,
  ...rest
}: MixerStripProps) => {
  const gain = useRef<HTMLOutputElement>(null);
  const format = offBecause ? () => offBecause : fader.format;
  const range = useRange({ restsAt: UNITY_FADER, ...fader, format, label: `${name} gain` }, gain);
  return (
    <section
      {...rest}
      className={classes('strip', isMaster && 'strip--master', offBecause && 'strip--off', className)}
      aria-label={name}
      aria-current={isCurrent || undefined}
    >
      <div className="strip__head">
        <h3 className="strip__name cut" title={name}>
          {name}
        </h3>
        {besideName}
      </div>
      <div className="strip__keys">{keys}</div>
      <div className="strip__body">
        <Scale />
        <input {...range} className="fader" title={faderTip} />
        {/* The Master stays where it is while the others scroll. */}
        <Meter label={`${name} level`} channels={2} read={readLevel} row={isMaster ? undefined : '.mixer'} />
      </div>
      <output ref={gain} className="strip__gain" aria-hidden />
      {children}
    </section>
  );
};
