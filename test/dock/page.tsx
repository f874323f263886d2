/** The dock with panels that note their typed text, and how often they were drawn and loaded. */

import '../../src/look/index.css';
import { Square } from 'lucide-react';
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { createStore, useStore } from '../../src/store';
import { StudioRuntimeProvider, type StudioState } from '../../src/studio/runtime';
import type { DockPanels } from '../../src/studio/workspace/dock/dockPanels';
import { WorkspaceDock } from '../../src/studio/workspace/dock/WorkspaceDock';
import { PANEL_IDS, type PanelId, panelDefinition } from '../../src/studio/workspace/layout/panels';
import { createWorkspaceLayout } from '../../src/studio/workspace/layout/workspaceLayout';

/**
 * The tests, the frame and the code below share this one object, so it must be changed in place
 * and never replaced.
 */
const seen = { drawn: 0, loaded: 0, changed: 0 };
export type Seen = typeof seen;

/**
 * The layout is kept in the storage of the browser, which is how it survives a reload of the page.
 */
const workspace = createWorkspaceLayout({
  userId: 'ines',
  token: () => '',
  remoteContributionInvites: false,
  bridge: {},
  storage: localStorage,
  page: window,
});
// Subscribed after the creation, so that only later changes of the state are counted.
workspace.state.subscribe(() => {
  seen.changed += 1;
});
Object.assign(window, { seen, workspace });

/**
 * The text field has no state in React: its text lives in the element and is lost if the panel is
 * built anew. The tests use this to notice such a loss.
 */
const Content = ({ id }: { id: PanelId }) => {
  const [isBroken, setBroken] = useState(false);
  // Counted during drawing, before a broken panel throws, so a failed attempt counts too.
  seen.drawn += 1;
  if (isBroken) throw new Error('No picture');
  return (
    <div>
      <input className="input" aria-label={`Note in ${id}`} />
      <button type="button" className="btn" onClick={() => setBroken(true)}>
        Break {id}
      </button>
      {id === 'chat' && <iframe title="Page" srcDoc="<script>parent.seen.loaded += 1</script>" />}
    </div>
  );
};

/**
 * The contents are created once, outside the dock. React can skip an element that is still the
 * same object, so a new layout alone gives no reason to draw a panel again.
 */
const panels: DockPanels = Object.fromEntries(
  PANEL_IDS.filter((id) => id !== 'vero-controls').map((id) => [
    id,
    {
      id,
      title: panelDefinition(id).title,
      icon: Square,
      addAction: { label: `Add to ${id}`, onClick: () => {} },
      content: <Content id={id} />,
    },
  ]),
);

const Dock = () => {
  const layout = useStore(workspace.state, (state) => state.layout);
  return <WorkspaceDock layout={layout} panels={panels} actions={workspace} />;
};

/**
 * The state holds just the orientation; the cast hides that the other fields are undefined here.
 */
const store = createStore({ quality: { orientation: 'landscape' } } as StudioState);

const place = document.createElement('main');
place.className = 'app';
document.body.append(place);
createRoot(place).render(
  <StudioRuntimeProvider runtime={{ store, services: {} }}>
    <Dock />
  </StudioRuntimeProvider>,
);
