import { useLayoutEffect, useRef } from 'react';
import type { PanelId } from '../layout/panels';
import { useDock } from './dockContext';

type Props = { panelId: PanelId; labelledBy?: string; hidden?: boolean };

/** The place in the dock where a panel's content appears. */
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
      // This panel scrolls and has no other element that takes the focus.
      tabIndex={panelId === 'stream-health' ? 0 : undefined}
      data-workspace-panel-id={panelId}
    />
  );
};
