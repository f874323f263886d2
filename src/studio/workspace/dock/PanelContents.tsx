import { Activity, memo } from 'react';
import { createPortal } from 'react-dom';
import { PanelErrorBoundary } from '../../../ui';
import type { PanelId } from '../layout/panels';
import type { DockPanels } from './dockPanels';
import type { PanelHosts } from './panelHosts';

type Props = { panels: DockPanels; present: readonly PanelId[]; visible: ReadonlySet<PanelId>; hosts: PanelHosts };

/**
 * The contents of all panels, drawn beside the tree of splits and not inside it: no change of the layout starts them
 * anew. A panel behind another tab keeps what was typed and scrolled, and costs nothing unless it stays awake.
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
