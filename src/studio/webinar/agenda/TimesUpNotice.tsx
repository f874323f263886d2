import { Clock } from 'lucide-react';
import { useState } from 'react';
import { useStore } from '../../../store';
import { Button, Notice, useTicks } from '../../../ui';
import { useOpenMatters, useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { agendaNow, agendaOverrun } from './agenda';

const MINUTE_MS = 60_000;

/** Warns that the running segment of the agenda has had its time. */
export const TimesUpNotice = () => {
  const { settings, actions } = useWebinar();
  const isWebinar = useStudio((state) => state.system === 'varbinar');
  const { agenda, agendaCurrentId, agendaCurrentSince } = useStore(settings, (now) => now);
  const [minutesOver, setMinutesOver] = useState(-1);
  const read = () => agendaOverrun(agenda, agendaCurrentId, agendaCurrentSince, agendaNow());
  // Whole minutes, so that the notice is drawn once a minute and not with every tick.
  useTicks(1000, () => setMinutesOver(Math.floor((read()?.overMs ?? -1) / MINUTE_MS)));

  const run = `${agendaCurrentId}:${agendaCurrentSince}`;
  const overrun = minutesOver >= 0 ? read() : null;
  // Not only while its time is up: a window that has just opened does not know that yet, and would show the notice again.
  const { open, close } = useOpenMatters('times-up', isWebinar ? [run] : []);
  if (!overrun || open.length === 0) return null;
  const { segment, next } = overrun;
  const over = minutesOver > 0 ? `${minutesOver} min over. ` : '';
  return (
    <Notice
      icon={Clock}
      tally="alert"
      title={`Time's up: ${segment.title}`}
      text={over + (next ? `Next: ${next.title}` : 'That was the last part of the agenda.')}
      onDismiss={close}
    >
      {next && (
        <Button kind="main" onClick={() => actions.setCurrentSegment(next.id)}>
          Start next
        </Button>
      )}
    </Notice>
  );
};
