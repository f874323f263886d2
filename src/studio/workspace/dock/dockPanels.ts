import type { ReactNode } from 'react';
import type { IconDrawing } from '../../../ui';
import type { PanelId } from '../layout/panels';

type PanelAction = { label: string; onClick: () => void; disabled?: boolean };

/** What the dock needs to know of a panel. Its content is drawn once and kept while the panel moves. */
export type DockPanelDescriptor = {
  id: PanelId;
  title: string;
  /** The text of the tab, where the title is too long. */
  shortTitle?: string;
  /** Stands in the tab in place of its text: a name with a badge, the chip of a monitor. */
  tab?: ReactNode;
  description?: string;
  icon: IconDrawing;
  /** Behind another tab it keeps its state, and its effects rest. */
  content: ReactNode;
  /** Its effects go on behind another tab, too. */
  staysAwake?: true;
  /** Shown in the bar while the panel is the chosen tab. */
  toolbar?: ReactNode;
  addAction?: PanelAction;
  /** Takes the place of floating and docking. */
  expand?: PanelAction;
  float?: false;
  popout?: false;
};
export type DockPanels = Partial<Record<PanelId, DockPanelDescriptor>>;
