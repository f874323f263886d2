import { useLayoutEffect, useRef } from 'react';
import type { PanelId } from '../layout/panels';
import { useDock } from './dockContext';

type Props = { panelId: PanelId; labelledBy?: string; hidden?: boolean };

/** Where a panel's content is shown. */
export const PanelPlace = ({ panelId, labelledBy, hidden }: Props) => {
  const { hosts } = useDock();
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (place.current ? hosts.show(panelId, place.current) : undefined), [hosts, panelId]);

  return (
    <div
      ref={place}
      className="panel__body dock__place"
      {...(labelledBy && { role: 'tabpanel', 'aria-labelledby': labelledBy })}
      hidden={hidden}
      // It scrolls and holds nothing else that takes the focus.
      tabIndex={panelId === 'stream-health' ? 0 : undefined}
      data-workspace-panel-id={panelId}
    />
  );
};
