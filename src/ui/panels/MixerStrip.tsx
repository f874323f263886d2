import { type ComponentProps, type CSSProperties, type ReactNode, useRef } from 'react';
import { classes } from '../classes';
import { type RangeProps, useRange } from '../controls/range';
import { UNITY_FADER } from '../controls/unityFader';
import { type Level, Meter } from '../meters/Meter';

/** The marks of the scale, with their fader positions. */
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
  /** The buttons for mute, solo and monitor. */
  keys: ReactNode;
  fader: Omit<RangeProps, 'label'>;
  faderTip?: string;
  /** Called for each drawn picture, for the left and the right channel. */
  readLevel: (channel: number) => Level;
  isMaster?: boolean;
  isCurrent?: boolean;
  /** Why nobody hears this channel, such as "Off air" or "Offline". */
  offBecause?: string;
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
  const range = useRange({ restsAt: UNITY_FADER, ...fader, label: `${name} gain` }, gain);
  return (
    <section
      {...rest}
      className={classes('strip', isMaster && 'strip--master', offBecause && 'strip--off', className)}
      aria-label={name}
      aria-current={isCurrent || undefined}
    >
      <div className="strip__head">
        <h3 className="strip__name cut" dir="auto" title={name}>
          {name}
        </h3>
        {besideName}
      </div>
      <div className="strip__keys">{keys}</div>
      <div className="strip__body">
        <Scale />
        {/* On the fader itself, the text would run from right to left, as the fader does. */}
        <span className="strip__fader" title={faderTip}>
          <input {...range} className="fader" />
        </span>
        {/* The Master does not scroll with the other strips, so it has a canvas of its own. */}
        <Meter label={`${name} level`} channels={2} read={readLevel} row={isMaster ? undefined : '.mixer'} />
      </div>
      {offBecause ? (
        <output key="off" className="strip__gain" aria-hidden>
          {offBecause}
        </output>
      ) : (
        <output key="gain" ref={gain} className="strip__gain" aria-hidden />
      )}
      {children}
    </section>
  );
};
