import { Copy, EllipsisVertical, Pencil, Trash2 } from 'lucide-react';
import { type ComponentProps, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { Chip, IconButton, Row, RowGrip, RowKeys, useMenu } from '../../../ui';
import { useStore, useStudio, useStudioActions, useStudioRuntime } from '../../runtime';
import { useDeselectWhile, useStudioUi } from '../frame/workspaceUi';
import { SceneNameField } from './SceneNameField';
import { counted, countSources } from './sceneList';

type Props = Pick<ComponentProps<'li'>, 'onDragStart' | 'onDragEnter' | 'onDragEnd' | 'onKeyDown'> & {
  id: string;
  position: number;
};

export const SceneRow = ({ id, position, ...moving }: Props) => {
  const { setActiveScene, duplicateScene } = useStudioActions();
  const { requestDeleteScene } = useStudioUi();
  const name = useStudio(({ scenes }) => scenes.find((scene) => scene.id === id)?.name ?? '');
  const isActive = useStudio((state) => state.activeScene === id);
  // The scene on the canvas is edited there, not in its record.
  const sourceCount = useStudio((state) =>
    countSources(state.activeScene === id ? state : (state.scenes.find((scene) => scene.id === id)?.composition ?? {})),
  );
  const isTaken = useStore(useStudioRuntime().program.onAir, ({ sceneId }) => sceneId === id);
  const isVero = useStudio((state) => state.isVero);
  const [isRenaming, setRenaming] = useState(false);
  const row = useRef<HTMLLIElement>(null);
  const { buttonProps, menu } = useMenu(`Manage ${name}`, [
    { label: 'Rename', icon: Pencil, onSelect: () => setRenaming(true) },
    { label: 'Duplicate', icon: Copy, onSelect: () => duplicateScene(id) },
    'line',
    { label: 'Delete', icon: Trash2, isDanger: true, onSelect: () => requestDeleteScene(id) },
  ]);
  useDeselectWhile(Boolean(menu) || isRenaming);

  const endRename = (by: 'key' | 'leaving') => {
    if (by === 'leaving') return setRenaming(false);
    flushSync(() => setRenaming(false));
    row.current?.querySelector('button')?.focus();
  };
  const number = <span className="scene__number legend">{position}</span>;
  if (isRenaming)
    return (
      <li className="row scene">
        {number}
        <SceneNameField id={id} name={name} onEnd={endRename} />
      </li>
    );

  // With two screens the active scene is only what comes next: Vero shows the one that was taken.
  const takenTally = isVero ? 'air' : undefined;
  const waitingTally = isActive ? 'next' : undefined;
  const tally = isTaken ? takenTally : waitingTally;
  const waitingWord = isActive ? 'Preview' : undefined;
  const word = isTaken ? 'Vero' : waitingWord;
  return (
    <>
      <Row
        {...moving}
        ref={row}
        className="scene"
        draggable
        grip={<RowGrip title="Drag to reorder scenes" />}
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
        <RowKeys>
          <IconButton icon={EllipsisVertical} label={`Manage ${name}`} {...buttonProps} />
        </RowKeys>
      </Row>
      {menu}
    </>
  );
};
