import './rundown.css';
import { Clapperboard, Plus, Trash2 } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { Button, EmptyState, IconButton } from '../../../ui';
import { useStudio, useStudioActions } from '../../runtime';
import { useStudioUi } from '../frame/workspaceUi';
import { SceneRow } from './SceneRow';
import { withSceneMoved } from './sceneList';

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 };

/** The production's scenes in running order. A row moves by dragging, or by Alt and an arrow. */
export const RundownList = () => {
  const ids = useStudio((state) => state.scenes).map(({ id }) => id);
  const { createScene, reorderScenes } = useStudioActions();
  /** The order that a drop would make. */
  const [drag, setDrag] = useState<{ id: string; order: readonly string[] }>();

  const startDrag = (event: DragEvent, id: string) => {
    event.dataTransfer.setData('text/plain', id);
    event.dataTransfer.effectAllowed = 'move';
    setDrag({ id, order: ids });
  };
  const dragOver = (targetId: string) =>
    setDrag((held) => held && { ...held, order: withSceneMoved(held.order, held.id, targetId) });
  const endDrag = () => {
    if (drag) reorderScenes(drag.order);
    setDrag(undefined);
  };
  const moveByKey = (event: KeyboardEvent, id: string) => {
    const step = event.altKey ? STEPS[event.key] : undefined;
    if (!step) return;
    event.preventDefault();
    flushSync(() => reorderScenes(withSceneMoved(ids, id, ids[ids.indexOf(id) + step])));
    // An element that is moved loses the focus.
    if (event.target instanceof HTMLElement) event.target.focus();
  };

  const add = (
    <Button kind={ids.length > 0 ? 'quiet' : 'default'} icon={Plus} onClick={() => createScene()}>
      Add scene
    </Button>
  );
  if (ids.length === 0)
    return (
      <EmptyState icon={Clapperboard} title="No scenes" text="A scene keeps everything that is on the canvas.">
        {add}
      </EmptyState>
    );
  return (
    <div className="rundown scroll">
      <ol aria-label="Rundown" onDragOver={(event) => drag && event.preventDefault()}>
        {(drag?.order ?? ids).map((id, index) => (
          <SceneRow
            key={id}
            id={id}
            position={index + 1}
            onDragStart={(event) => startDrag(event, id)}
            onDragEnter={() => dragOver(id)}
            onDragEnd={endDrag}
            onKeyDown={(event) => moveByKey(event, id)}
          />
        ))}
      </ol>
      {add}
    </div>
  );
};

export const RundownToolbar = () => {
  const count = useStudio((state) => state.scenes.length);
  const { requestDeleteAllScenes } = useStudioUi();
  return (
    <>
      <span className="legend grow rundown__count">
        <span>
          {count}
          <span> {count === 1 ? 'scene' : 'scenes'}</span>
        </span>
      </span>
      <IconButton
        icon={Trash2}
        label="Delete all scenes"
        className="dock__rare rundown__clear"
        disabled={count === 0}
        onClick={requestDeleteAllScenes}
      />
    </>
  );
};
