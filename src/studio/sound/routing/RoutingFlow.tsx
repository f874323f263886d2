/*
 * Draws the routing as a picture: cards for the inputs, cards for the listeners, and a curve for
 * each pair where the sound arrives. One side is followed at a time, and at each render the model
 * and that choice decide which wires are lit and which cards on the opposite side are dimmed. A
 * click on a card changes only the local choice, not the routing. Cards are laid out by styles and
 * wires by coordinates, so both must come from the same constants to meet.
 */
import { type CSSProperties, useState } from 'react';
import { classes, Meter, Segments } from '../../../ui';
import { GuestFace } from '../groupsPanel/GuestFace';
import { initialsOf } from '../groupsPanel/mixerGuests';
import { selectedChannelStore } from '../mixer/ChannelStrip';
import type { MixerInput } from '../mixer/mixerViewModel';
import { MASTER_BUS } from '../model/routing';
import type { RoutingProps } from './routingProps';

/**
 * A pitch is the distance from the top of one card to the top of the next, and a middle is half a
 * card's height. A source card is therefore 52 high with a margin of 12, and a listener card 58
 * with a margin of 14. The third source starts at 2 * 64 = 128, and its wire at 154.
 */
const SOURCE_PITCH = 64;
const LISTENER_PITCH = 72;
const SOURCE_MIDDLE = 26;
const LISTENER_MIDDLE = 29;
const LEAST_HEIGHT = 200;

/** Shows where every sound goes, with lines from each source to its listeners. */
export const RoutingFlow = ({ model: { inputs }, controller, guests, source }: RoutingProps) => {
  // The choice on each side is kept separately, so switching back returns to the earlier source or
  // listener.
  const [follows, setFollows] = useState<'source' | 'listener'>('source');
  // The dialog may be opened for a guest's bus or a group, which matches no input key. The
  // selected channel of the mixer is then the start. This runs on the first render only.
  const [wantedSource, setSource] = useState(() =>
    inputs.some(({ key }) => key === source) ? source : selectedChannelStore.getState(),
  );
  const [wantedListener, setListener] = useState(guests[0]?.bus ?? MASTER_BUS);
  const broadcast = { bus: MASTER_BUS, label: 'Broadcast', initials: 'B', pictureUrl: '', color: 'var(--ink-2)' };
  const listeners = [broadcast, ...guests];
  // Only keys are kept in the state, and the objects are looked up at each render, so a card that
  // disappears is replaced by the first input or the broadcast. Without inputs this is undefined.
  const followedSource = inputs.find(({ key }) => key === wantedSource) ?? inputs[0];
  const followedListener = listeners.find(({ bus }) => bus === wantedListener) ?? broadcast;

  // A guest's own bus never counts, even if it is among the sends.
  const reaches = ({ sends, ownBus }: MixerInput, bus: string) => bus !== ownBus && sends.includes(bus);
  const isSilent = ({ muted, silencedBy }: MixerInput) => muted || silencedBy !== undefined;
  const isStrong = (input: MixerInput, bus: string) =>
    follows === 'source' ? input === followedSource : bus === followedListener.bus;
  // Without a followed source, every listener is dim.
  const isDim = (input: MixerInput | undefined, bus: string) => !input || !reaches(input, bus);
  const wires = inputs.flatMap((input, from) =>
    listeners.flatMap(({ bus, color }, to) => {
      if (!reaches(input, bus)) return [];
      // Source 1 and listener 2 give 64 + 26 = 90 and 144 + 29 = 173. Both control points lie at
      // half the width, at the heights of the two ends, so the curve leaves and arrives
      // horizontally.
      const startY = from * SOURCE_PITCH + SOURCE_MIDDLE;
      const endY = to * LISTENER_PITCH + LISTENER_MIDDLE;
      const path = `M0 ${startY} C500 ${startY} 500 ${endY} 1000 ${endY}`;
      // A muted source keeps its wire, but the wire is not lit. The moving pulse also needs a
      // connected input. Lit wires are sorted to the end, because SVG paints later elements over
      // earlier ones.
      const isOn = isStrong(input, bus) && !isSilent(input);
      const colour = bus === MASTER_BUS ? 'var(--on)' : color;
      return { key: `${input.key} ${bus}`, path, colour, isOn, isMoving: isOn && input.connected };
    }),
  );
  // The taller column decides, but a short list still gets 200. Three inputs and three listeners
  // give max(192, 216, 200) = 216.
  const height = Math.max(inputs.length * SOURCE_PITCH, listeners.length * LISTENER_PITCH, LEAST_HEIGHT);

  return (
    <div className="routing__flow scroll">
      <Segments
        label="Follow"
        options={[
          { value: 'source', label: 'A source' },
          { value: 'listener', label: 'A listener' },
        ]}
        value={follows}
        onChange={setFollows}
      />
      <div className="flow" style={{ height }}>
        <div>
          {inputs.map((input) => {
            // An input that belongs to a guest shows that guest's face, and other inputs show the
            // initials of their title.
            const guest = guests.find(({ bus }) => bus === input.ownBus);
            const face = guest ?? { initials: initialsOf(input.title), pictureUrl: '', color: 'var(--ink-2)' };
            return (
              <button
                key={input.key}
                type="button"
                className={classes(
                  'flow__card',
                  follows === 'listener' && isDim(input, followedListener.bus) && 'is-dim',
                )}
                style={{ height: SOURCE_MIDDLE * 2, marginBottom: SOURCE_PITCH - SOURCE_MIDDLE * 2 } as CSSProperties}
                title={`Follow ${input.title}`}
                aria-pressed={follows === 'source' && input === followedSource}
                onClick={() => {
                  // Picking a source also changes the side that is followed, so one click is
                  // enough from either mode.
                  setFollows('source');
                  setSource(input.key);
                }}
              >
                <GuestFace {...face} />
                <span className="routing__source grow">
                  <span className="cut">{input.title}</span>
                  {isSilent(input) && <span className="legend">muted</span>}
                  <Meter
                    isLying
                    label={`${input.title} level`}
                    channels={1}
                    read={() => controller.readLevel(input.key)}
                  />
                </span>
              </button>
            );
          })}
        </div>
        <svg viewBox={`0 0 1000 ${height}`} preserveAspectRatio="none" aria-hidden>
          {wires
            .toSorted((one, other) => Number(one.isOn) - Number(other.isOn))
            .map(({ key, path, colour, isOn, isMoving }) => (
              <g key={key} style={{ stroke: colour }}>
                <path d={path} className={classes('wire', isOn && 'wire--on')} />
                {isMoving && <path d={path} className="wire wire--pulse" />}
              </g>
            ))}
        </svg>
        <div>
          {listeners.map((listener) => {
            const { bus, label } = listener;
            return (
              <button
                key={bus}
                type="button"
                className={classes('flow__card', follows === 'source' && isDim(followedSource, bus) && 'is-dim')}
                style={
                  { height: LISTENER_MIDDLE * 2, marginBottom: LISTENER_PITCH - LISTENER_MIDDLE * 2 } as CSSProperties
                }
                title={`Follow what ${label} hears`}
                aria-pressed={follows === 'listener' && listener.bus === followedListener.bus}
                onClick={() => {
                  setFollows('listener');
                  setListener(bus);
                }}
              >
                <GuestFace {...listener} />
                <span className="grow cut">{label}</span>
                <span className="legend">
                  hears {inputs.filter((input) => reaches(input, bus) && !isSilent(input)).length}
                </span>
              </button>
            );
          })}
        </div>
      </div>
    </div>
  );
};
