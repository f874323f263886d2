import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, Notice } from '../../../ui';
import { useCapture } from '../../capture';
import {
  type CanvasSource,
  type Composition,
  isCompositionEmpty,
  peopleIn,
  type ScreenSource,
} from '../../composition';
import {
  isGuestLayer,
  leftOnVero,
  newToVero,
  type OnAir,
  showsNothing,
  type TakesLearned,
  useProgram,
} from '../../program';
import { isCanvasOnVero, type StudioState, useOpenMatters, useStore, useStudio, useStudioStore } from '../../runtime';
import { type Hearing, isHeardUnseen, useSound, whyUnheard } from '../../sound';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';
import { useIsRoomClosed } from './useIsRoomClosed';

/** After so many TAKEs that changed what viewers see, the operator knows what TAKE is for. */
const TAKES_TO_LEARN = 2;
const NAMES = new Intl.ListFormat('en-GB');

type Kind = keyof TakesLearned;
/** `lost` are the shares whose window has closed: Vero still has their layers, but viewers no longer see them. */
type Shown = Pick<OnAir, 'composition' | 'sceneId'> & { lost?: readonly ScreenSource[]; isRoomClosed?: boolean };

const nameOf = (layer: Pick<CanvasSource, 'id' | 'name'>): string =>
  isGuestLayer(layer) ? layer.name : `“${layer.name}”`;

const kindOf = (layer: Parameters<typeof isGuestLayer>[0]): Kind => (isGuestLayer(layer) ? 'guests' : 'sources');

const isPersonIn =
  (composition: Composition) =>
  (layer: Pick<CanvasSource, 'id'>): boolean =>
    peopleIn(composition).some(({ id }) => id === layer.id);

const differences = (kind: Kind, state: StudioState, { composition, lost = [], isRoomClosed }: Shown): string[] => {
  const added = newToVero(state, composition);
  const left = leftOnVero(state, composition).filter(({ layer }) => !lost.some(({ id }) => id === layer.id));
  // In a closed session, people may believe that nobody sees them either. So TAKE is offered only to take people out of
  // the picture, and not if it would bring others.
  if (isRoomClosed) {
    if (kind !== 'removals' || added.some(isPersonIn(state))) return [];
    return left.flatMap(({ layer }) => (isPersonIn(composition)(layer) ? nameOf(layer) : []));
  }
  if (kind !== 'removals') return added.filter((layer) => kindOf(layer) === kind).map(nameOf);
  // One layer in place of another is a single matter, and the notice of the new one speaks of it, if there is one.
  if (added.some((layer) => state.takesLearned[kindOf(layer)] < TAKES_TO_LEARN)) return [];
  return left.map(({ layer, isReworded }) => `${isReworded ? 'the old ' : ''}${nameOf(layer)}`);
};

/**
 * What only Preview shows, or only Vero. The names are one text: a new list at each change of the state would draw this
 * again.
 */
export const namesForTake = (state: StudioState, shown: Shown, kind: Kind): string => {
  const isWatched = (state.isVero || state.isRecordingLocal) && !isCanvasOnVero(state);
  // An empty Vero has a notice of its own.
  if (!isWatched || isCompositionEmpty(shown.composition)) return '';
  // Another scene is still being prepared. In a closed session, it may be the picture that was to hide the room.
  if (state.activeScene !== shown.sceneId && !shown.isRoomClosed) return '';
  // Whoever knows TAKE is told only what would cost the show: people who believe themselves unseen, or a black picture.
  const isGrave = shown.isRoomClosed || showsNothing(shown.composition);
  if (state.takesLearned[kind] >= TAKES_TO_LEARN && !isGrave) return '';
  return differences(kind, state, shown).join('\n');
};

/** Viewers hear whoever was in the picture before: a guest who comes back is heard as soon as they are let in. */
export const mayBeHeard = (
  state: StudioState,
  { composition }: Pick<Shown, 'composition'>,
  { channels }: Hearing,
): boolean =>
  newToVero(state, composition).some((layer) => {
    const relay = state.relays.find(({ id }) => 'relayId' in layer && id === layer.relayId);
    const channel = relay?.audioChannelName ?? '';
    return relay !== undefined && isHeardUnseen(relay) && channel in channels && !whyUnheard(channels, channel);
  });

type WaitingProps = { kind: Kind; title: (names: string, isOne: boolean) => ReactNode };

const Waiting = ({ kind, title }: WaitingProps) => {
  const program = useProgram();
  const onAir = useStore(program.onAir, (now) => now);
  const lost = useStore(useCapture().lostToViewers, (shares) => shares);
  const isRoomClosed = useIsRoomClosed();
  const waiting = useStudio((state) => namesForTake(state, { ...onAir, lost, isRoomClosed }, kind));
  const names = waiting ? waiting.split('\n') : [];
  const { open, close } = useOpenMatters(`not-on-vero-${kind}`, names);
  if (open.length === 0) return null;
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title={title(NAMES.format(names), names.length === 1)}
      text="What you see on Preview goes to Vero when you press TAKE."
      onDismiss={close}
    >
      <Button onClick={() => program.actions.takeProgram()}>TAKE</Button>
    </Notice>
  );
};

const GuestsTitle = ({ names }: { names: string }) => {
  const isOnlyRecorded = useIsOnlyRecorded();
  const onAir = useStore(useProgram().onAir, (now) => now);
  const store = useStudioStore();
  const isHeard = useStore(useSound().hearing, (hearing) => mayBeHeard(store.getState(), onAir, hearing));
  const who = isOnlyRecorded ? 'Your recording does' : 'Viewers do';
  return isHeard ? `${who} not see ${names} yet, but may hear them` : `${who} not see or hear ${names} yet`;
};

/** For a beginner who talks about something that only Preview shows, or believes that something is off the air. */
export const NotOnVero = () => {
  const isOnlyRecorded = useIsOnlyRecorded();
  return (
    <>
      <Waiting kind="sources" title={(names, isOne) => `${names} ${isOne ? 'is' : 'are'} not on Vero yet`} />
      <Waiting kind="guests" title={(names) => <GuestsTitle names={names} />} />
      <Waiting
        kind="removals"
        title={(names) => `${isOnlyRecorded ? 'Your recording still shows' : 'Viewers still see'} ${names}`}
      />
    </>
  );
};
