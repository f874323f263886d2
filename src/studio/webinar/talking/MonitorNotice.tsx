import { Headphones } from 'lucide-react';
import { useStore } from '../../../store';
import { Button, Notice } from '../../../ui';
import { isHoldingWebinar, type StudioState, useOpenMatters, useStudio } from '../../runtime';
import { useSound } from '../../sound';
import { useWebinar } from '../createWebinar';
import type { PersonId } from '../stage/choices';

/** Guests have talked, and the host's computer does not play them. */
export const needsMonitor = (state: StudioState, talkers: readonly PersonId[]): boolean =>
  isHoldingWebinar(state) &&
  !state.monitoringEnabled &&
  state.speakers.length > 0 &&
  state.relays.some(({ id }) => talkers.includes(id));

/** The mixer has a hint for this, but no place in the workspace of a webinar. */
export const MonitorNotice = () => {
  const talkers = useStore(useWebinar().stage.choices, (now) => now.talkers);
  const isNeeded = useStudio((state) => needsMonitor(state, talkers));
  const { setMonitoringEnabled } = useSound().actions;
  const { open, close } = useOpenMatters('monitor', isNeeded ? ['off'] : []);
  if (open.length === 0) return null;
  return (
    <Notice
      icon={Headphones}
      tally="alert"
      title="You do not hear your guests"
      text="Turn on Monitor to hear them on this computer."
      onDismiss={close}
    >
      <Button kind="main" onClick={() => setMonitoringEnabled(true)}>
        Turn on Monitor
      </Button>
    </Notice>
  );
};
