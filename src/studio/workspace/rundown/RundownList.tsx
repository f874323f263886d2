/*
 * Lists the scenes of the show in order, below a card for the current one, and lets the operator
 * add, reorder or delete them. During a drag the rows follow a local copy of the order, and the
 * studio gets the new order once, on the drop. A move by key goes to the studio at once. The next
 * scene is found from the scene on the clock, not from the one being edited, and is passed both to
 * its row and to the button at the foot.
 */
import './rundown.css';
import { ArrowRight, Clapperboard, Plus, Trash2 } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { Button, counted, EmptyState, formatClock, Icon, IconButton, Switch } from '../../../ui';
import { useStore, useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { useStudioUi } from '../../selection';
import { NowCard } from './NowCard';
import { SceneRow } from './SceneRow';
import { useSceneClock } from './sceneClock';
import { nextSceneOf, withSceneMoved } from './sceneList';

/**
 * Also decides which keys move a scene: any other key gives undefined and is left alone.
 */
const STEPS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 };

/** Puts the next scene on Preview. The operator still has to press TAKE, unless "Auto" is on. */
const NextScene = ({ id }: { id: string | undefined }) => {
  const name = useStudio(({ scenes }) => scenes.find((scene) => scene.id === id)?.name);
  const isAuto = useStore(useSceneClock().state, (state) => state.isAuto);
  const { setActiveScene } = useCanvas().actions;
  const { setRundownAuto } = useSceneClock().actions;
  const label = 'Move to the next scene when the time runs out';
  return (
    <div className="panel__foot rundown__next">
      {id && (
        <Button className="grow" onClick={() => setActiveScene(id)}>
          Next:{' '}
          <span className="grow cut" dir="auto">
            {name}
          </span>
          <Icon of={ArrowRight} />
        </Button>
      )}
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button inside it. */}
      <label className="auto legend">
        <span>Auto</span>
        <Switch label={label} data-tip={label} isOn={isAuto} onChange={setRundownAuto} />
      </label>
    </div>
  );
};

const WholeShow = () => {
  const count = useStudio(({ scenes }) => scenes.length);
  // A scene without a planned time counts as 0, so 5 s, none and 10 s give 15 s. A sum of 0 is not
  // shown.
  const plannedSec = useStudio(({ scenes }) => scenes.reduce((sum, { durationSec = 0 }) => sum + durationSec, 0));
  const { requestDeleteAllScenes } = useStudioUi();
  return (
    <>
      <span className="legend grow cut rundown__count">
        {counted(count, 'scene')}
        {plannedSec > 0 && ` · ${formatClock(plannedSec * 1000)}`}
      </span>
      <IconButton icon={Trash2} label="Delete all scenes" onClick={requestDeleteAllScenes} />
    </>
  );
};

/** The scenes in their order. They are moved by dragging, or with Alt and an arrow key. */
export const RundownList = () => {
  // The ids are mapped outside the selector, because a selector that built a new array would
  // return a different reference at each read.
  const ids = useStudio((state) => state.scenes).map(({ id }) => id);
  const measuredId = useStore(useSceneClock().state, ({ sceneId }) => sceneId);
  const nextId = useStudio(({ scenes }) => nextSceneOf(scenes, measuredId)?.id);
  const { createScene, reorderScenes } = useCanvas().actions;
  /** The order after a drop. */
  const [drag, setDrag] = useState<{ id: string; order: readonly string[] }>();

  const startDrag = (event: DragEvent, id: string) => {
    event.dataTransfer.setData('text/plain', id);
    event.dataTransfer.effectAllowed = 'move';
    setDrag({ id, order: ids });
  };
  // Each step starts from the order that the previous one left. Without a drag of a row, such as
  // when a file is pulled across the list, the state stays undefined.
  const dragOver = (targetId: string) =>
    setDrag((held) => held && { ...held, order: withSceneMoved(held.order, held.id, targetId) });
  const drop = (event: DragEvent) => {
    if (!drag) return;
    event.preventDefault();
    reorderScenes(drag.order);
    setDrag(undefined);
  };
  const moveByKey = (event: KeyboardEvent, id: string) => {
    const step = event.altKey ? STEPS[event.key] : undefined;
    if (!step) return;
    event.preventDefault();
    // With a, b, c and ArrowDown on "b", the target is index 1 + 1, which is "c". At either end
    // the index lies outside the list and the target is undefined. The flush puts the rows in
    // their new order before the focus is set again below.
    flushSync(() => reorderScenes(withSceneMoved(ids, id, ids[ids.indexOf(id) + step])));
    // A moved element loses the focus.
    if (event.target instanceof HTMLElement) event.target.focus();
  };

  const add = (
    <Button kind={ids.length > 0 ? 'quiet' : 'default'} icon={Plus} onClick={() => createScene()}>
      Add scene
    </Button>
  );
  if (ids.length === 0)
    return (
      <div className="rundown">
        <NowCard />
        <EmptyState icon={Clapperboard} text="A scene keeps everything that is on the canvas.">
          {add}
        </EmptyState>
      </div>
    );
  // A browser allows a drop only where the dragover event is cancelled, so the list cancels it
  // while one of its own rows is dragged. The keys are scene ids and not positions, so a row keeps
  // its element and its state when the order changes.
  return (
    <div className="rundown">
      <NowCard />
      <div className="rundown__scenes scroll">
        <ol aria-label="Rundown" onDragOver={(event) => drag && event.preventDefault()} onDrop={drop}>
          {(drag?.order ?? ids).map((id, index) => (
            <SceneRow
              key={id}
              id={id}
              position={index + 1}
              isNext={id === nextId}
              onDragStart={(event) => startDrag(event, id)}
              onDragEnter={() => dragOver(id)}
              // After a drop this does nothing. Any other end, such as Escape, restores the order.
              onDragEnd={() => setDrag(undefined)}
              onKeyDown={(event) => moveByKey(event, id)}
            />
          ))}
        </ol>
        <div className="rundown__end">
          {add}
          <WholeShow />
        </div>
      </div>
      <NextScene id={nextId} />
    </div>
  );
};
