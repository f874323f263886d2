import { Activity, memo } from 'react';
import { createPortal } from 'react-dom';
import { PanelErrorBoundary } from '../../../ui';
import type { PanelId } from '../layout/panels';
import type { DockPanels } from './dockPanels';
import type { PanelHosts } from './panelHosts';

type Props = { panels: DockPanels; present: readonly PanelId[]; visible: ReadonlySet<PanelId>; hosts: PanelHosts };

/**
 * Renders the contents of all panels beside the tree of splits, so that no change of the layout restarts them. A panel
 * behind another tab keeps its text and scroll position. Its effects stop, unless it stays awake.
 */
export const PanelContents = memo(({ panels, present, visible, hosts }: Props) =>
  present.map((panelId) => {
    const { title = panelId, content, staysAwake } = panels[panelId] ?? {};
    return createPortal(
      <Activity mode={visible.has(panelId) || staysAwake ? 'visible' : 'hidden'}>
        <PanelErrorBoundary label={title}>{content}</PanelErrorBoundary>
      </Activity>,
      hosts.hostOf(panelId),
      panelId,
    );
  }),
);
