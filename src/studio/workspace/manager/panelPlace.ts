import { describeLayoutRegion, layoutStackRects } from '../layout/layoutGeometry';
import type { WorkspaceLayout } from '../layout/layoutModel';
import { type PanelId, panelDefinition } from '../layout/panels';
import { floatsInWindows } from '../windows/panelWindows';

/** In a list with "Sources" and "Scenes", "Audio" would look like a kind of source. */
export const panelName = (id: PanelId): string => (id === 'audio' ? 'Audio Mixer' : panelDefinition(id).title);

/** Describes the place of a panel. Other tabs are only named if this Studio offers them. */
export const describePanelPlace = (layout: WorkspaceLayout, id: PanelId, offered: readonly PanelId[]): string => {
  if (layout.floating[id]) return floatsInWindows() ? 'In its own window' : 'Floating over the Studio';
  const rect = layoutStackRects(layout.tree).find(({ stack }) => stack.panels.includes(id));
  if (!rect) return 'Hidden';
  const fellows = rect.stack.panels.filter((other) => other !== id && offered.includes(other)).map(panelName);
  return describeLayoutRegion(rect) + (fellows.length > 0 ? ` · a tab with ${fellows.join(', ')}` : '');
};
