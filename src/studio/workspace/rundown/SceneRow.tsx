/*
 * Draws one scene of the rundown, with its state, its planned time and a menu for managing it. The
 * row looks up its scene by id in the studio state, and compares that id with the active scene and
 * with the one that was taken to choose its word and colour. Renaming replaces the whole row with
 * a text field, and the time is set in a popover that opens from its button or from the menu.
 * Dragging and moving by key are handled by the parent, whose handlers are passed on to the row.
 */
import { Clock, Copy, EllipsisVertical, Pencil, Trash2 } from 'lucide-react';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Chip, counted, formatClock, Icon, IconButton, Row, RowGrip, RowKeys, useMenu, usePopover } from '../../../ui';
import { useProgram } from '../../program';
import { isOnAir, useStore, useStudio } from '../../runtime';
import { canvasOfScene, useCanvas } from '../../scenes';
import { useDeselectWhile, useStudioUi } from '../../selection';
import { SceneNameField } from './SceneNameField';
import { SceneTime } from './SceneTime';
import { countSources } from './sceneList';

type Props = Pick<ComponentProps<'li'>, 'onDragStart' | 'onDragEnter' | 'onDragEnd' | 'onKeyDown'> & {
  id: string;
  position: number;
  /** The next scene after the one on the clock. */
  isNext: boolean;
};

export const SceneRow = ({ id, position, isNext, ...moving }: Props) => {
  const { setActiveScene, duplicateScene, setSceneDuration } = useCanvas().actions;
  const { requestDeleteScene } = useStudioUi();
  const name = useStudio(({ scenes }) => scenes.find((scene) => scene.id === id)?.name ?? '');
  const plannedSec = useStudio(({ scenes }) => scenes.find((scene) => scene.id === id)?.durationSec);
  const isActive = useStudio((state) => state.activeScene === id);
  const sourceCount = useStudio((state) => countSources(canvasOfScene(state, id) ?? {}));
  const isTaken = useStore(useProgram().onAir, ({ sceneId }) => sceneId === id);
  const isLive = useStudio(isOnAir);
  const [isRenaming, setRenaming] = useState(false);
  const row = useRef<HTMLLIElement>(null);
  useEffect(() => {
    // With "nearest", a row that is already in view does not make the list jump.
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  // Gives the menu entry "Set time" the same anchor as a click on the time itself.
  const timeButton = useRef<HTMLButtonElement>(null);
  const time = usePopover(`Time for ${name}`, (close) => (
    <SceneTime
      plannedSec={plannedSec}
      onSet={(seconds) => {
        setSceneDuration(id, seconds);
        close();
      }}
    />
  ));
  const { buttonProps, menu } = useMenu(`Manage ${name}`, [
    { label: 'Rename', icon: Pencil, onSelect: () => setRenaming(true) },
    { label: 'Set time', icon: Clock, onSelect: () => time.openAt(timeButton.current) },
    { label: 'Duplicate', icon: Copy, onSelect: () => duplicateScene(id) },
    'line',
    { label: 'Delete', icon: Trash2, isDanger: true, onSelect: () => requestDeleteScene(id) },
  ]);
  useDeselectWhile(Boolean(menu) || Boolean(time.popover) || isRenaming);

  // When the field was left, the focus has already gone elsewhere and must not be pulled back.
  // After a key, the row has to be drawn first: during renaming its ref is empty, so without the
  // flush there would be no button to focus.
  const endRename = (by: 'key' | 'leaving') => {
    if (by === 'leaving') return setRenaming(false);
    flushSync(() => setRenaming(false));
    row.current?.querySelector('button')?.focus();
  };
  const number = <span className="scene__number legend">{position}</span>;
  // This item gets none of the moving handlers, so selecting text cannot drag the scene and Alt
  // with an arrow key does not move it.
  if (isRenaming)
    return (
      <li className="row scene">
        {number}
        <SceneNameField id={id} name={name} onEnd={endRename} />
      </li>
    );

  // With two screens, the active scene is only on Preview, and Vero shows the one that was taken.
  const takenTally = isLive ? 'air' : undefined;
  const waitingTally = isActive ? 'next' : undefined;
  // Taken wins over active: a scene that is both reads "Vero" and not "Preview". Off air a taken
  // scene keeps that word but has no tally. A scene that is merely next gets the word "Next"
  // without a tally.
  const tally = isTaken ? takenTally : waitingTally;
  const nextWord = isNext ? 'Next' : undefined;
  const waitingWord = isActive ? 'Preview' : nextWord;
  const word = isTaken ? 'Vero' : waitingWord;
  const planned = plannedSec && formatClock(plannedSec * 1000);
  return (
    <>
      <Row
        {...moving}
        ref={row}
        className="scene"
        draggable
        grip={<RowGrip title="Drag to reorder scenes, or press Alt+↑ or Alt+↓" />}
        picture={number}
        name={name}
        more={
          <>
            {word && <span className="scene__word">{word} · </span>}
            {counted(sourceCount, 'source')}
          </>
        }
        isSelected={isActive}
        tally={tally}
        onSelect={() => setActiveScene(id)}
      >
        {word && (
          <Chip tally={tally} isLit={tally === 'air'}>
            {word}
          </Chip>
        )}
        <button
          ref={timeButton}
          type="button"
          className="scene__time"
          aria-label={planned ? `Time ${planned} - change` : `Set a time for ${name}`}
          data-tip={planned ? 'Change the planned time' : 'Plan how long this scene runs'}
          {...time.buttonProps}
        >
          {planned ?? <Icon of={Clock} />}
        </button>
        <RowKeys>
          <IconButton icon={EllipsisVertical} label={`Manage ${name}`} {...buttonProps} />
        </RowKeys>
      </Row>
      {menu}
      {time.popover}
    </>
  );
};
