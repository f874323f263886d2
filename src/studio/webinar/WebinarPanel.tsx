import './webinar.css';
import { useStore } from '../../store';
import { Badge, Button, Tabs } from '../../ui';
import { isWebinarOpen } from '../guests';
import { useStudio } from '../runtime';
import { switchBlockerOf } from '../systems';
import { ChatPanel } from './chat/ChatPanel';
import { Floats } from './chat/Floats';
import { countUnread } from './chat/roomTalk';
import { useWebinar } from './createWebinar';
import { PeoplePanel } from './people/PeoplePanel';

const MOST_SHOWN = 99;

/** What stands beside the canvas of a webinar: its people, what they say, and the way out. */
export const WebinarPanel = () => {
  const { settings, talk, actions } = useWebinar();
  const tab = useStore(settings, (now) => now.rightTab);
  const unread = useStore(
    talk,
    ({ messages, lastSeenId, questions }) =>
      countUnread(messages, lastSeenId) + questions.filter(({ status }) => status === 'open').length,
  );
  const isOpen = useStudio(isWebinarOpen);
  const blocker = useStudio(switchBlockerOf);
  return (
    <section className="panel webinar-panel" aria-label="Webinar">
      <header className="panel__bar">
        <Tabs
          className="grow"
          label="People and chat"
          tabs={[
            { id: 'people', label: 'People' },
            {
              id: 'chat',
              label: 'Chat',
              badge: unread > 0 && <Badge>{unread > MOST_SHOWN ? `${MOST_SHOWN}+` : unread}</Badge>,
            },
          ]}
          selected={tab}
          onSelect={actions.setRightTab}
        />
      </header>
      {tab === 'people' ? <PeoplePanel /> : <ChatPanel />}
      <Floats />
      <footer className="panel__foot webinar-panel__foot">
        <Button
          disabled={blocker !== undefined}
          data-tip={blocker ?? 'Back to the studio'}
          onClick={actions.requestLeave}
        >
          Leave
        </Button>
        {isOpen && (
          <Button kind="danger" onClick={actions.requestEnd}>
            End
          </Button>
        )}
      </footer>
    </section>
  );
};
