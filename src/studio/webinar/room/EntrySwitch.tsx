import type { ReactNode } from 'react';
import { useStore } from '../../../store';
import { isWebinarOpen } from '../../guests';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import type { EntrySettings } from '../settings';
import { useSetting } from '../useSetting';
import { OPENS_ROOM } from './createRoom';
import { SwitchRow } from './SwitchRow';

type EntrySwitchProps = {
  name: Exclude<keyof EntrySettings, 'attendeesCanUnmute'>;
  label: string;
  note?: ReactNode;
  hint?: string;
};

/** A rule for everybody who joins. Shows the service's value while the room is open, else the one for the next room. */
export const EntrySwitch = ({ name, ...words }: EntrySwitchProps) => {
  const confirmed = useStudio((state) => (isWebinarOpen(state) ? state.remoteProduction?.webinar?.[name] : undefined));
  const { settings, actions } = useWebinar();
  const chosen = useStore(settings, ({ entry }) => entry[name]);
  const { isSaving, error, set } = useSetting((isOn: boolean) => actions.setEntry(name, isOn));
  return <SwitchRow {...words} isOn={confirmed ?? chosen} isDisabled={isSaving} error={error} onChange={set} />;
};

/** Turns the room into a meeting: everybody has a microphone, a camera and a place on the stage. */
export const MeetingSwitch = () => {
  const isOpen = useStudio(isWebinarOpen);
  const isOn = useStudio((state) => isWebinarOpen(state) && state.remoteProduction?.webinar?.everyoneOnStage === true);
  const { isSaving, error, set } = useSetting(useWebinar().actions.setMeetingMode);
  return (
    <SwitchRow
      label="Meeting mode · everyone on stage"
      hint={isOpen ? undefined : OPENS_ROOM}
      isOn={isOn}
      isDisabled={!isOpen || isSaving}
      error={error}
      onChange={set}
    />
  );
};
