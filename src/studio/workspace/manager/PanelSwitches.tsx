/*
 * Lists the panels on offer with their place, and lets the operator show, hide, float or return
 * each one. The rows keep no state of their own: a button calls the layout service or the panel
 * windows, and the row changes once the new layout arrives. The panel under the pointer is
 * reported to the parent, which can mark it elsewhere.
 */
import { PanelBottomClose, SquareArrowOutUpRight } from 'lucide-react';
import { Chip, IconButton, Row, Switch } from '../../../ui';
import type { DockPanels } from '../dock/dockPanels';
import { useWorkspaceLayout, useWorkspaceLayoutState } from '../frame/useWorkspaceLayout';
import { isRequiredPanel, type PanelId, panelDefinition } from '../layout/panels';
import { presentPanels } from '../layout/workspaceLayout';
import { usePanelWindows } from '../windows/panelWindows';
import { describePanelPlace, panelName } from './panelPlace';

/**
 * Sets the order of the rows and also which panels can appear: an id that is not listed here gets
 * no row, even if it is available.
 */
const ORDER: readonly PanelId[] = [
  'preview',
  'program',
  'sources',
  'scenes',
  'audio',
  'guest-room',
  'chat',
  'audience',
  'destinations',
  'stream-health',
];

/**
 * Undefined is reported when the pointer leaves the list as a whole. Moving from row to row simply
 * replaces the id.
 */
type Props = { panels: DockPanels; onPointAt: (id: PanelId | undefined) => void };

export const PanelSwitches = ({ panels, onPointAt }: Props) => {
  const { togglePanel, dockPanel, availablePanelIds } = useWorkspaceLayout();
  const { floatPanel } = usePanelWindows();
  // Decides which window button a row gets: a floating panel can be returned, and a present one
  // that is not floating can be opened in its window if its kind allows it.
  const layout = useWorkspaceLayoutState((state) => state.layout);
  const present = presentPanels(layout);
  // A panel needs both its content and the service's consent. The heading counts within this list,
  // so with ten offered and seven of them present it says "7 of 10 shown", and the first number
  // cannot exceed the second.
  const offered = ORDER.filter((id) => panels[id] && availablePanelIds.includes(id));

  return (
    <section className="manager__panels scroll">
      <div className="manager__heading">
        <h3>Panels</h3>
        <span className="legend">
          {offered.filter((id) => present.has(id)).length} of {offered.length} shown
        </span>
      </div>
      <ul onPointerLeave={() => onPointAt(undefined)}>
        {offered.map((id) => {
          // Required panels go by the title that came with their content, the others by their
          // general name. The labels of the buttons use the same name. Required panels have a
          // fixed mark in place of the switch, so they cannot be hidden here.
          const name = isRequiredPanel(id) ? panels[id]?.title : panelName(id);
          return (
            <Row
              key={id}
              icon={panels[id]?.icon}
              name={name}
              more={describePanelPlace(layout, id, offered)}
              isOff={!present.has(id)}
              title={panels[id]?.description}
              onPointerEnter={() => onPointAt(id)}
            >
              {layout.floating[id] && (
                <IconButton
                  icon={PanelBottomClose}
                  label={`Return ${name} to the Studio`}
                  data-tip="Back into the Studio"
                  onClick={() => dockPanel(id)}
                />
              )}
              {!layout.floating[id] && present.has(id) && panelDefinition(id).floatable && (
                <IconButton
                  icon={SquareArrowOutUpRight}
                  label={`Open ${name} in its own window`}
                  data-tip="Open in its own window"
                  onClick={() => floatPanel(id)}
                />
              )}
              {isRequiredPanel(id) ? (
                <span title="Preview and Vero are always on screen">
                  <Chip>Always</Chip>
                </span>
              ) : (
                <Switch
                  label={`${present.has(id) ? 'Hide' : 'Show'} ${name}`}
                  isOn={present.has(id)}
                  onChange={() => togglePanel(id)}
                />
              )}
            </Row>
          );
        })}
      </ul>
      <p className="note">
        Only how the Studio looks changes here - scenes, sources, audio and a live broadcast carry on exactly as they
        are.
      </p>
    </section>
  );
};
