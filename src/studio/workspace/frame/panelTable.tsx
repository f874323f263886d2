/*
 * Supplies the dock with its panels, keyed by id: texts, icon, tools and content. The full list is
 * built first and then fitted to the mode, for a guest in another show or for work on one screen.
 * The contents are components that read the state by themselves, so new metrics or viewer counts
 * reach their cards without a new table. The table is made again when the mode or one of the
 * actions changes.
 */
import {
  Activity,
  AudioLines,
  Clapperboard,
  Layers,
  MessageSquare,
  MonitorPlay,
  MonitorUp,
  Radio,
  Users,
  Video,
} from 'lucide-react';
import { useMemo } from 'react';
import { useStore } from '../../../store';
import { Button } from '../../../ui';
import { GoVeroButton, useBroadcast } from '../../broadcast';
import { ChatToolbar, ChatView } from '../../chat';
import { ContributorRail } from '../../contributor';
import { DestinationsPanel, DestinationsTab, ManageDestinations } from '../../destinations';
import { isInAnothersShow, useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { useStudioUi, useStudioUiState, type WorkspaceUi } from '../../selection';
import { SourcesPanel, useSourceDialogs } from '../../sources';
import { AudienceCard, GuestRoomSummaryCard, StreamHealthCard } from '../cards';
import type { DockPanelDescriptor, DockPanels } from '../dock/dockPanels';
import type { PanelId } from '../layout/panels';
import { RundownList } from '../rundown/RundownList';
import { AudioToolbar, MixerPanel } from './audioSurfaces';
import { Stage } from './Stage';
import { StageLegend, StageTab } from './StageBar';
import { useSurfaceOpener } from './surfaceTable';

/**
 * A component of its own, so that its hooks run where the panel is mounted. A new selection then
 * redraws this panel and leaves the table alone.
 */
const Sources = () => (
  <SourcesPanel selected={useStudioUiState((ui) => ui.selectedElement)} onSelect={useStudioUi().setSelectedElement} />
);

/**
 * Ending goes through `requestEndVero`, the same call that the shortcut makes on air, so the
 * button does not end the broadcast by itself.
 */
const Destinations = () => (
  <DestinationsPanel
    onApplyChanges={useBroadcast().actions.applyVeroDestinationChanges}
    goVero={<GoVeroButton onEndVeroRequest={useStudioUi().requestEndVero} />}
  />
);

/**
 * The history is kept in a store of the broadcast area and not in the Studio's state, so it needs
 * a subscription of its own.
 */
const StreamHealth = () => (
  <StreamHealthCard
    isVero={useStudio((state) => state.isVero)}
    networkHealth={useStudio((state) => state.networkHealth)}
    metrics={useStudio((state) => state.streamMetrics)}
    history={useStore(useBroadcast().history, (history) => history)}
  />
);

const Audience = () => (
  <AudienceCard
    isVero={useStudio((state) => state.isVero)}
    viewCount={useStudio((state) => state.viewCount)}
    sessionAnalytics={useStudio((state) => state.sessionAnalytics)}
    reactionCount={useStudio((state) => state.reactionCount)}
    onOpenStatistics={useSurfaceOpener('operations-statistics')}
  />
);

const GuestRoom = () => (
  <GuestRoomSummaryCard
    relays={useStudio((state) => state.relays)}
    onOpenGuestRoom={useSurfaceOpener('extended-guest-room')}
  />
);

/** As a guest in another show, the operator has one picture: the canvas, which is sent. */
const ContributorStage = () => (
  <div className="contributor-stage">
    <Stage bus="preview" />
    <aside aria-label="Contributor connection controls">
      <ContributorRail />
      <Button onClick={useSurfaceOpener('extended-guest-room')}>Backstage chat</Button>
      <p className="note">Only the production owner can invite contributors.</p>
    </aside>
  </div>
);
/**
 * The panels that are taken away from a guest in another show. Of the panels built below, sources,
 * scenes, program and audio stay. 'program' must not be added here, because its place holds the
 * contributor's stage.
 */
const OWNERS: readonly PanelId[] = [
  'preview',
  'destinations',
  'vero-controls',
  'stream-health',
  'chat',
  'audience',
  'guest-room',
];
/**
 * The panel 'program' keeps its id, and so its place in the layout, but shows the preview bus. As
 * the filter has removed 'preview' before, that canvas does not appear in two panels at once.
 */
const inAnothersShow = (panels: DockPanelDescriptor[]): DockPanelDescriptor[] =>
  panels
    .filter(({ id }) => !OWNERS.includes(id))
    .map((panel) =>
      panel.id === 'program'
        ? {
            ...panel,
            tab: <StageTab bus="preview" />,
            toolbar: <StageLegend bus="preview" />,
            content: <ContributorStage />,
          }
        : panel,
    );

/**
 * What the list needs from hooks. It is handed in because the list is built inside `useMemo`,
 * where hooks may not be called.
 */
type PanelActions = {
  openAddSource: () => void;
  createScene: () => void;
  openSurface: WorkspaceUi['openSurface'];
};

/**
 * Ids must be unique, since the list becomes an object by id and a later entry would replace an
 * earlier one. `createScene` is wrapped so that nothing the dock passes to `onClick` reaches it as
 * an argument; `openAddSource` is handed over as it is.
 */
const buildDockPanelContent = ({ openAddSource, createScene, openSurface }: PanelActions): DockPanelDescriptor[] => [
  {
    id: 'sources',
    title: 'Sources',
    description: 'Cameras, screens, media and remote feeds.',
    icon: Layers,
    popout: false,
    addAction: { label: 'Add source', onClick: openAddSource },
    content: <Sources />,
  },
  {
    id: 'scenes',
    title: 'Scenes',
    description: 'Switch, duplicate and organize production scenes.',
    icon: Clapperboard,
    popout: false,
    addAction: { label: 'Add scene', onClick: () => createScene() },
    content: <RundownList />,
  },
  {
    id: 'preview',
    title: 'Preview',
    description: 'What you prepare, before it goes to Vero.',
    icon: MonitorPlay,
    float: false,
    tab: <StageTab bus="preview" />,
    toolbar: <StageLegend bus="preview" />,
    content: <Stage bus="preview" />,
    // New pictures and texts get their size here. Without one they do not appear on air.
    staysAwake: true,
  },
  {
    id: 'program',
    title: 'Vero',
    description: 'What your audience sees.',
    icon: MonitorUp,
    float: false,
    tab: <StageTab bus="program" />,
    toolbar: <StageLegend bus="program" />,
    content: <Stage bus="program" />,
  },
  {
    id: 'audio',
    title: 'Audio',
    description: 'Channel meters, mute state and audio inputs.',
    icon: AudioLines,
    float: false,
    popout: false,
    expand: { label: 'Expand', onClick: () => openSurface('audio-panel') },
    content: <MixerPanel />,
    toolbar: <AudioToolbar />,
  },
  {
    id: 'destinations',
    title: 'Destinations',
    description: 'Connected platforms and RTMP outputs.',
    icon: Radio,
    tab: <DestinationsTab />,
    content: <Destinations />,
    toolbar: <ManageDestinations />,
  },
  {
    id: 'stream-health',
    title: 'Stream health',
    description: 'Network, bitrate and dropped-frame status.',
    icon: Activity,
    content: <StreamHealth />,
  },
  {
    id: 'chat',
    title: 'Chat',
    description: 'What your audience writes, from all platforms.',
    icon: MessageSquare,
    content: <ChatView />,
    toolbar: <ChatToolbar />,
  },
  {
    id: 'audience',
    title: 'Audience',
    description: 'Vero viewers, reactions and engagement.',
    icon: Users,
    content: <Audience />,
  },
  {
    id: 'guest-room',
    title: 'Guest room',
    description: 'Waiting guests and backstage production access.',
    icon: Video,
    content: <GuestRoom />,
  },
];

/** The content of each panel. With one screen, Preview is the canvas that is on air. */
export const useDockPanels = (): DockPanels => {
  const isAway = useStudio(isInAnothersShow);
  // Being in another show overrules the setting for one screen. If both held, 'preview' would be
  // removed as an owner's panel and 'program' by the filter below, and the guest would have no
  // stage at all.
  const isSingle = useStudio((state) => state.studioScreenMode === 'single') && !isAway;
  const { openAddSource } = useSourceDialogs().actions;
  const { createScene } = useCanvas().actions;
  const { openSurface } = useStudioUi();
  // This only saves work while the three actions stay the same functions between renders. An
  // action made anew in each render would give the dock a new table every time.
  return useMemo(() => {
    const all = buildDockPanelContent({ openAddSource, createScene, openSurface });
    // The filter for the other show runs first, then the one for one screen. On one screen
    // 'program' goes and 'preview' takes over the title “Vero”, but it keeps its id, its stage and
    // the preview bus. The layout therefore still finds it as 'preview', and 9 of the 10 panels
    // remain.
    const shown = (isAway ? inAnothersShow(all) : all)
      .filter(({ id }) => !(isSingle && id === 'program'))
      .map((panel) =>
        isSingle && panel.id === 'preview'
          ? {
              ...panel,
              title: 'Vero',
              shortTitle: 'Vero',
              description: 'Editable Vero canvas; every change is published automatically.',
            }
          : panel,
      );
    // A panel that was left out has no entry, so whoever looks one up from a layout must expect
    // undefined, as for 'program' on one screen.
    return Object.fromEntries(shown.map((panel) => [panel.id, panel]));
  }, [isAway, isSingle, openAddSource, createScene, openSurface]);
};
