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
import { IconButton } from '../../../ui';
import { isRequiredPanel } from '../layout/panels';
import { useDock } from './dockContext';
import type { DockPanelDescriptor } from './dockPanels';
import type { DrawnStack } from './drawnTree';

type Props = { stack: DrawnStack; panel: DockPanelDescriptor; isMinimized: boolean; foldsDown: boolean };

/**
 * The buttons of a stack's bar, for the panel that is shown. The fold button is last, and no press adds or removes a
 * button beside it, so that a second press never hits another one.
 */
export const StackActions = ({ stack, panel, isMinimized, foldsDown }: Props) => {
  const { actions, customizing, floatingMode } = useDock();
  const { id, title, addAction, expand } = panel;
  const { floatPanel, dockPanel, popoutPanel, toggleCollapsed } = actions;
  const { isFloating } = stack;
  const isExternal = floatingMode === 'external';
  // If panels float in windows of their own, the float button already does this.
  const canPopOut = !isFloating && !expand && panel.popout !== false && !(isExternal && floatPanel);
  const foldLabel = `${isMinimized ? 'Show' : 'Minimize'} ${title}`;

  return (
    <div className="dock__actions">
      {addAction && !isFloating && <IconButton icon={Plus} {...addAction} />}
      {expand && !isFloating && <IconButton icon={Maximize2} {...expand} />}
      {isFloating && dockPanel && (
        <IconButton icon={PanelBottomClose} label={`Return ${title} to this position`} onClick={() => dockPanel(id)} />
      )}
      {!expand && !isFloating && panel.float !== false && floatPanel && (
        <IconButton
          icon={SquareArrowOutUpRight}
          label={isExternal ? `Open ${title} in an external window` : `Float ${title}`}
          className="dock__rare"
          onClick={() => floatPanel(id)}
        />
      )}
      {canPopOut && popoutPanel && (
        <IconButton
          icon={AppWindow}
          label={`Open ${title} in a separate window`}
          className="dock__rare"
          onClick={() => popoutPanel(id)}
        />
      )}
      {customizing && !isRequiredPanel(id) && (
        <IconButton icon={X} label={`Remove ${title} from workspace`} onClick={() => actions.removePanel(id)} />
      )}
      {stack.canMinimize && toggleCollapsed && (
        <IconButton
          icon={isMinimized === foldsDown ? ChevronUp : ChevronDown}
          label={foldLabel}
          title={foldLabel}
          className={isMinimized ? undefined : 'dock__rare'}
          onClick={() => toggleCollapsed(stack.id)}
        />
      )}
    </div>
  );
};
