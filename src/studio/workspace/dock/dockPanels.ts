import type { ReactNode } from 'react';
import type { IconDrawing } from '../../../ui';
import type { PanelId } from '../layout/panels';

type PanelAction = { label: string; onClick: () => void; disabled?: boolean };

/** Describes a panel to the dock. Its content is rendered once and kept while the panel moves. */
export type DockPanelDescriptor = {
  id: PanelId;
  title: string;
  /** For the tab, if the title is too long. */
  shortTitle?: string;
  /** Replaces the text of the tab, as with a badge or the chip of a monitor. */
  tab?: ReactNode;
  description?: string;
  icon: IconDrawing;
  /** Behind another tab, the content keeps its state, but its effects stop. */
  content: ReactNode;
  /** Keeps the effects running behind another tab. */
  staysAwake?: true;
  /** Shown in the bar while the panel's tab is selected. */
  toolbar?: ReactNode;
  addAction?: PanelAction;
  /** Replaces the buttons that float and dock the panel. */
  expand?: PanelAction;
  float?: false;
  popout?: false;
};
export type DockPanels = Partial<Record<PanelId, DockPanelDescriptor>>;
