/*
 * Puts three panels behind tabs, with the chosen tab kept in the webinar's settings. The contents
 * are drawn for every tab, and `Activity` hides those not chosen, so a half-written text or other
 * state survives a change of tab. Badges tell what waits in a hidden tab.
 */
import { Activity } from 'react';
import { useStore } from '../../store';
import { Badge, Tabs } from '../../ui';
import { useBroadcast } from '../broadcast';
import { DestinationsPanel, ManageDestinations, troubledDestinationCount } from '../destinations';
import { useStudio } from '../runtime';
import { ChatPanel } from './chat/ChatPanel';
import { countOpenQuestions, useUnreadTalk } from './chat/talkCounts';
import { useWebinar } from './createWebinar';
import { PeoplePanel } from './people/PeoplePanel';
import { shownCount } from './workspace/DockKey';

/**
 * Gives the panel its action, so that it fits in `TABS` as a component without props. Defined
 * outside `WebinarPanel`, because a new component at every drawing would lose its state.
 */
const Destinations = () => <DestinationsPanel onApplyChanges={useBroadcast().actions.applyVeroDestinationChanges} />;
/**
 * These ids must match those given to `Tabs`: a tab without an entry here would show nothing below
 * the bar.
 */
const TABS = [
  ['people', PeoplePanel],
  ['destinations', Destinations],
  ['chat', ChatPanel],
] as const;

/** The panel on the right: people, destinations and chat. */
export const WebinarPanel = () => {
  const { settings, talk, actions } = useWebinar();
  const tab = useStore(settings, (now) => now.rightTab);
  const troubled = useStudio(troubledDestinationCount);
  // Two unread messages and one open question show as 3.
  const news = useUnreadTalk() + useStore(talk, countOpenQuestions);
  return (
    <section className="panel webinar-panel" aria-label="People, destinations and chat">
      <header className="panel__bar">
        <Tabs
          className="grow"
          label="People, destinations and chat"
          tabs={[
            { id: 'people', label: 'People' },
            {
              id: 'destinations',
              label: 'Destinations',
              badge: troubled > 0 && <Badge tally="alert">{troubled}</Badge>,
            },
            { id: 'chat', label: 'Chat', badge: news > 0 && <Badge>{shownCount(news)}</Badge> },
          ]}
          selected={tab}
          onSelect={actions.setRightTab}
        />
        {tab === 'destinations' && <ManageDestinations />}
      </header>
      {TABS.map(([id, Content]) => (
        <Activity key={id} mode={id === tab ? 'visible' : 'hidden'}>
          <Content />
        </Activity>
      ))}
    </section>
  );
};
