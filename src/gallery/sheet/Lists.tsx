/*
 * Shows rows, destinations, mixer strips and small marks in their various states. Tables such as
 * ROWS and STRIPS map a state's name to the props or figures that produce it, and the parts loop
 * over them, so the name serves as both caption and React key. Most of it is fixed; the running
 * clocks and the mute and solo keys are what change.
 */
import { Eye, EyeOff, Headphones, TriangleAlert, Video } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import {
  Badge,
  Button,
  Chip,
  Clock,
  ElapsedClock,
  FacebookMark,
  Icon,
  IconButton,
  Key,
  Lamp,
  type Level,
  LinkedInMark,
  MenuButton,
  MixerStrip,
  Row,
  RowGrip,
  RowKeys,
  Shortcut,
  Spinner,
} from '../../ui';
import { BusyDestinations } from '../BusyDestinations';
import { Line, Part } from './Part';

/**
 * Each entry holds just the props that differ from an ordinary row. The names must stay unique, as
 * they do in any object, because ListRows uses them as keys.
 */
const ROWS: Record<string, Partial<ComponentProps<typeof Row>>> = {
  Idle: {},
  Pointer: { className: 'is-hover' },
  Selected: { isSelected: true },
  'On Preview': { tally: 'next' },
  'On air': { tally: 'air' },
  'On air and selected': { tally: 'air', isSelected: true },
  Hidden: { isOff: true },
  'Needs you': { tally: 'alert' },
  'Keyboard focus': { className: 'is-focus' },
  Disabled: { isDisabled: true },
};

/**
 * The state's props are spread last, so an entry may override any default given before it. isOff
 * is read a second time inside the row to keep the eye icon and its label in step: a hidden row
 * offers 'Show Stage', the others 'Hide Stage'.
 */
export const ListRows = () => (
  <Part title="List rows" columns={3}>
    <ul className="panel">
      {Object.entries(ROWS).map(([state, shown]) => (
        <Row key={state} icon={Video} name="Stage" more={state} grip={<RowGrip />} onSelect={() => {}} {...shown}>
          <RowKeys>
            <IconButton icon={shown.isOff ? EyeOff : Eye} label={shown.isOff ? 'Show Stage' : 'Hide Stage'} />
            <MenuButton
              label="More actions for Stage"
              entries={[
                { label: 'Rename', onSelect: () => {} },
                { label: 'Duplicate', onSelect: () => {} },
                'line',
                { label: 'Delete', shortcut: 'Del', isDanger: true, onSelect: () => {} },
              ]}
            />
          </RowKeys>
        </Row>
      ))}
    </ul>
  </Part>
);

/**
 * BusyDestinations is placed directly in the list, so what it renders has to be valid inside a ul.
 * AmILive is declared further down, which works because it is looked up when this component
 * renders, after the module has loaded.
 */
export const Destinations = () => (
  <Part title="Destinations" columns={4}>
    <ul className="panel">
      <Row className="dest" icon={FacebookMark} iconSize="l" name="Pier 9 Sessions" more="Facebook">
        <Chip isBare>
          <Lamp />
          Ready
        </Chip>
      </Row>
      <Row className="dest" icon={LinkedInMark} iconSize="l" name="Pier 9" more="LinkedIn">
        <Chip isBare>
          <Spinner />
          Starting…
        </Chip>
      </Row>
      <BusyDestinations />
    </ul>
    <div className="govero">
      <Button kind="main" size="l">
        Go Vero
      </Button>
      <Button kind="air" size="l">
        End Vero
      </Button>
    </div>
    <AmILive />
  </Part>
);

/**
 * A missing start time means not recording: the lamp is off and the clock is at rest. The test is
 * against undefined and not for truthiness, so a start time of 0 would still count as running.
 */
const Rec = ({ since }: { since?: number }) => (
  <Button kind="quiet" className="rec">
    <Lamp isOn={since !== undefined} />
    <Clock legend="REC" isSmall isAtRest={since === undefined}>
      <ElapsedClock since={since} />
    </Clock>
  </Button>
);

/**
 * Three status lines side by side. The times are subtracted from the moment of mounting: 721,000
 * ms makes the recording clock begin at 12 min 1 s, and 724,000 ms puts the other clock three
 * seconds ahead of it.
 */
const AmILive = () => {
  // Date.now is passed, not called, so React runs it once on mount and keeps the result. Calling
  // it in the render would move both start times forward on each render, and the elapsed times
  // would never grow.
  const [openedAt] = useState(Date.now);
  return (
    <>
      <h2 className="again">Am I live?</h2>
      <div className="panel">
        <div className="status">
          <span className="legend">Ready</span>
          <Rec />
          <Chip size="l">READY</Chip>
        </div>
        <div className="status">
          <span className="legend">On air</span>
          <Rec since={openedAt - 721_000} />
          <Chip size="l" isLit tally="air">
            VERO
            <Clock>
              <ElapsedClock since={openedAt - 724_000} />
            </Clock>
          </Chip>
        </div>
        <div className="status">
          <span className="legend">No network</span>
          <Rec />
          <Chip size="l" isLit tally="alert">
            OFFLINE
          </Chip>
        </div>
      </div>
    </>
  );
};

/**
 * gain is a fader place from 0 to 100, not decibels. `off` is shown as the reason and also steers
 * the strip: the exact text 'Offline' disables its controls, while another text, such as 'Off
 * air', leaves them usable.
 */
type Sample = { gain: number; levels: readonly [Level, Level]; isMuted?: boolean; isHeard?: boolean; off?: string };

const SILENCE: Level = { level: 0, peak: 0 };
/**
 * Takes [level, peak] for left and right in hundredths, to keep the table short. at([46, 58], [42,
 * 55]) gives 0.46 with a peak of 0.58 on the left, and 0.42 with 0.55 on the right.
 */
const at = (left: [number, number], right: [number, number]): readonly [Level, Level] => [
  { level: left[0] / 100, peak: left[1] / 100 },
  { level: right[0] / 100, peak: right[1] / 100 },
];

/**
 * The name Current is compared in SampleStrip to mark that strip, so renaming it here alone
 * removes the mark.
 */
const STRIPS: Record<string, Sample> = {
  'At rest': { gain: 75, levels: at([46, 58], [42, 55]) },
  Current: { gain: 70, levels: at([64, 71], [60, 68]) },
  'Too loud': { gain: 90, levels: at([96, 98], [93, 95]) },
  Muted: { gain: 60, levels: [SILENCE, SILENCE], isMuted: true, off: 'Off air' },
  Solo: { gain: 75, levels: at([52, 61], [50, 58]), isHeard: true },
  Offline: { gain: 75, levels: [SILENCE, SILENCE], off: 'Offline' },
};

/** A simple scale for the samples: 75 is 0 dB, 100 is +6 dB, and each step below 75 is 0.8 dB. */
const decibels = (place: number) => {
  // The two slopes meet at place 75, where both give 0, so the scale has no jump. Place 90 gives
  // 3.6, place 60 gives −12, and the bottom, place 0, gives −60.
  const value = place >= 75 ? (place - 75) * 0.24 : (place - 75) * 0.8;
  // The sign is added by hand so that a true minus sign is used in place of a hyphen; Math.abs
  // removes the one the number would bring. Place 70 reads '−4.0', place 90 '+3.6', and place 75
  // '0.0' with no sign.
  return `${value > 0 ? '+' : value < 0 ? '−' : ''}${Math.abs(value).toFixed(1)}`;
};

/**
 * Joins one entry of STRIPS to a real MixerStrip. The level is looked up by channel number, and a
 * channel beyond the two given reads as silence. Clicking Mute or Solo lights the key but does not
 * alter the levels, which come straight from the sample.
 */
const SampleStrip = ({ name, sample }: { name: string; sample: Sample }) => {
  // The sample seeds these two states on the first render and the clicks own them afterwards.
  // Monitor has no state: it stays as isHeard says, even when Solo is switched off.
  const [isMuted, setMuted] = useState(sample.isMuted ?? false);
  const [isSolo, setSolo] = useState(sample.isHeard ?? false);
  const isOffline = sample.off === 'Offline';
  return (
    <MixerStrip
      name={name}
      isCurrent={name === 'Current'}
      offBecause={sample.off}
      readLevel={(channel) => sample.levels[channel] ?? SILENCE}
      fader={{ value: sample.gain, step: 'any', isDisabled: isOffline, format: decibels }}
      keys={
        <>
          <Key label="Mute" isOn={isMuted} disabled={isOffline} onClick={() => setMuted(!isMuted)}>
            M
          </Key>
          <Key label="Solo" isOn={isSolo} disabled={isOffline} onClick={() => setSolo(!isSolo)}>
            S
          </Key>
          <Key label="Monitor" isForEar isOn={sample.isHeard ?? false} disabled={isOffline}>
            <Icon of={Headphones} />
          </Key>
        </>
      }
    />
  );
};

export const MixerStrips = () => (
  <Part title="Mixer strips" columns={5}>
    <div className="panel mixdemo">
      <div className="mixer">
        {Object.entries(STRIPS).map(([name, sample]) => (
          <SampleStrip key={name} name={name} sample={sample} />
        ))}
      </div>
    </div>
  </Part>
);

export const MarksPart = () => (
  <Part title="Marks" columns={3}>
    <Line legend="Lamp">
      <Lamp />
      <Lamp isOn />
      <Lamp tally="next" />
      <Lamp tally="air" />
      <Lamp tally="alert" />
    </Line>
    <Line legend="Badge">
      <Badge>4</Badge>
      <Badge tally="next">12</Badge>
      <Badge tally="alert">1</Badge>
    </Line>
    <Line legend="Chip">
      <Chip>Contributor</Chip>
      <Chip tally="next">Next</Chip>
      <Chip tally="alert">Muted</Chip>
    </Line>
    <Line legend="Chip, lit">
      <Chip isLit>Recording</Chip>
      <Chip isLit tally="air">
        Vero
      </Chip>
      <Chip isLit tally="alert" icon={TriangleAlert}>
        Failed
      </Chip>
    </Line>
    <Line legend="Busy">
      <Spinner />
      <Chip isBare>
        <Spinner />
        Starting…
      </Chip>
    </Line>
    <Line legend="Shortcut">
      <Shortcut keys="Ctrl+Alt+P" />
    </Line>
  </Part>
);
