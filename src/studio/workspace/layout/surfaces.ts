import type { PanelId } from './panels';

/** The tools that can open in a window of their own. */
export const detachableSurfaces = [
  'preview',
  'program',
  'sources',
  'scenes',
  'output',
  'vero-controls',
  'guest-room',
  'community-chat',
  'audio-mixer',
  'vero-destinations',
  'stream-health',
  'statistics',
  'event-log',
  'teleprompter',
] as const;
export type DetachableSurface = (typeof detachableSurfaces)[number];

export type ScreenMode = 'single' | 'studio';

/** With one screen there is only Vero to project, whichever monitor was clicked. */
export const projectorSurfaceFor = <Pane extends PanelId>(pane: Pane, mode: ScreenMode): Pane | 'program' =>
  mode === 'single' ? 'program' : pane;

export const projectorButtonLabel = (pane: PanelId, mode: ScreenMode): string => {
  if (mode === 'single') return 'Open Projector';
  return pane === 'preview' ? 'Open Preview Projector' : 'Open Vero Projector';
};
