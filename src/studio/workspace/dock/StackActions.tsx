import {
  AppWindow,
  ChevronDown,
  ChevronUp,
  Maximize2,
  PanelBottomClose,
  Plus,
  SquareArrowOutUpRight,
  X,
} from 'lucide-react';
import { isRequiredPanel } from '../layout/panels';
import { DockButton } from './DockButton';
import { useDock } from './dockContext';
import type { DockPanelDescriptor } from './dockPanels';
import type { DrawnStack } from './drawnTree';

type Props = { stack: DrawnStack; panel: DockPanelDescriptor; isMinimized: boolean; foldsDown: boolean };

/** The buttons of a stack's bar. They act on the panel that is shown. */
export const StackActions = ({ stack, panel, isMinimized, foldsDown }: Props) => {
  const { actions, customizing, floatingMode } = useDock();
  const { id, title, addAction, expand } = panel;
  const { floatPanel, dockPanel, popoutPanel, toggleCollapsed } = actions;
  const { isFloating } = stack;
  const isExternal = floatingMode === 'external';
  // With windows of their own the float button is the way out, so there is no second one.
  const canPopOut = !isFloating && !expand && panel.popout !== false && !(isExternal && floatPanel);
  const foldLabel = `${isMinimized ? 'Show' : 'Minimize'} ${title}`;

  return (
    <div className="dock__actions">
      {addAction && !isFloating && <DockButton icon={Plus} {...addAction} />}
      {expand && !isFloating && <DockButton icon={Maximize2} {...expand} />}
      {isFloating && dockPanel && (
        <DockButton icon={PanelBottomClose} label={`Return ${title} to this position`} onClick={() => dockPanel(id)} />
      )}
      {!expand && !isFloating && panel.float !== false && floatPanel && (
        <DockButton
          icon={SquareArrowOutUpRight}
          label={isExternal ? `Open ${title} in an external window` : `Float ${title}`}
          isRare
          onClick={() => floatPanel(id)}
        />
      )}
      {canPopOut && popoutPanel && (
        <DockButton
          icon={AppWindow}
          label={`Open ${title} in a separate window`}
          isRare
          onClick={() => popoutPanel(id)}
        />
      )}
      {customizing && !isRequiredPanel(id) && (
        <DockButton icon={X} label={`Remove ${title} from workspace`} onClick={() => actions.removePanel(id)} />
      )}
      {stack.canMinimize && toggleCollapsed && (
        <DockButton
          icon={isMinimized === foldsDown ? ChevronUp : ChevronDown}
          label={foldLabel}
          isRare={!isMinimized}
          onClick={() => toggleCollapsed(stack.id)}
        />
      )}
    </div>
  );
};
