import type { PanelId } from './panels';

/** What can open in a Studio window of its own. */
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

/** With one screen there is only the program to project, whichever pane was asked. */
export const projectorSurfaceFor = <Pane extends PanelId>(pane: Pane, mode: ScreenMode): Pane | 'program' =>
  mode === 'single' ? 'program' : pane;

export const projectorButtonLabel = (pane: PanelId, mode: ScreenMode): string => {
  if (mode === 'single') return 'Open Projector';
  return pane === 'preview' ? 'Open Preview Projector' : 'Open Vero Projector';
};
