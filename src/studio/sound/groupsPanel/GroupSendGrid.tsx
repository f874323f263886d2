/*
 * Draws the sends of one mixer strip as a row of toggles, the broadcast first and then the guest
 * groups. It keeps no state: what a toggle shows is derived from the strip, the guests and the
 * groups at each render. A press on the broadcast goes to the mixer's controller, a press on a
 * group to the store of guest groups.
 */
import './groups.css';
import type { CSSProperties } from 'react';
import { useSound } from '../createSound';
import { groupTarget } from '../guests/guestGroups';
import type { MixerInput } from '../mixer/mixerViewModel';
import type { MixerController } from '../mixer/useCanonicalMixer';
import { MASTER_BUS } from '../model/routing';
import { type CellState, groupCellState } from '../routing/cellStates';
import { useMixerGuests } from './mixerGuests';

/**
 * `off`, `none` and `own` read alike, since the listener is told only the outcome.
 */
const HEARS: Record<CellState, string> = {
  on: 'hears it',
  some: 'some hear it',
  off: 'does not hear it',
  none: 'does not hear it',
  own: 'does not hear it',
};

type ToggleProps = { title: string; text: string; color: string; state: CellState; onToggle: () => void };
/**
 * `some` is announced as `mixed`, neither pressed nor released.
 */
const Toggle = ({ title, text, color, state, onToggle }: ToggleProps) => (
  <button
    type="button"
    className="send"
    data-tip={text}
    aria-label={`${title}: ${text}`}
    aria-pressed={state === 'some' ? 'mixed' : state === 'on'}
    style={{ '--group': color } as CSSProperties}
    onClick={onToggle}
  />
);

/** Where a channel goes: to the broadcast, and to each group of guests. */
export const GroupSendGrid = ({ strip, controller }: { strip: MixerInput; controller: MixerController }) => {
  const { guestGroups } = useSound();
  const { guests, groups, state } = useMixerGuests();
  const { key, title, ownBus, sends } = strip;
  // The group of the guest whose voice this is. Undefined if the strip belongs to no guest.
  const own = guests.find(({ bus }) => bus === ownBus)?.group;
  const isOnAir = sends.includes(MASTER_BUS);
  const onAir = strip.isInPreview ? 'on air once Vero shows it' : 'on air';
  const why = strip.isKeptFromGuests ? ', because your own phone is in the show and would cause an echo' : '';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is no grid.
    <div className="sends" role="group" aria-label={`Where ${title} goes`}>
      <Toggle
        title={title}
        text={`Broadcast - ${isOnAir ? onAir : 'off air'}`}
        color="var(--on)"
        state={isOnAir ? 'on' : 'off'}
        onToggle={() => controller.setSend(key, MASTER_BUS, !isOnAir)}
      />
      {groups.map(({ id, label, color }) => {
        // For a guest's voice, a press stores an exception for the group. Other sources are
        // switched with `setHearsSource`.
        const hears = groupCellState({ strip, group: id, own, guests, state });
        // A group of which only some hear the channel is first switched on as a whole. Only from
        // `on` does a press switch it off.
        const isWanted = hears !== 'on';
        return (
          <Toggle
            key={id}
            title={title}
            text={`${label} - ${HEARS[hears]}${why}`}
            color={color}
            state={hears}
            onToggle={() =>
              ownBus
                ? guestGroups.setException(key, groupTarget(id), isWanted)
                : guestGroups.setHearsSource(id, key, isWanted)
            }
          />
        );
      })}
    </div>
  );
};
