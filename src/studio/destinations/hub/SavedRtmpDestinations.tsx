import { Check, Pencil, Server, Trash2 } from 'lucide-react';
import { type MouseEvent, useCallback, useEffect, useState } from 'react';
import type { SavedRtmpItem, SavedRtmpList } from '../../../../bridge/savedRtmp';
import { Button, IconButton, Row, RowKeys } from '../../../ui';
import { isBroadcasting, useStudio, useStudioActions } from '../../runtime';
import { setupOfSaved } from '../savedRtmp';

export const SAVE_KEY = 'Save stream key on this computer';

/** What this computer keeps for one platform. */
export const useSavedRtmp = (platform: string) => {
  const isOffered = window.varnelo?.savedRtmp !== undefined;
  const [list, setList] = useState<Omit<SavedRtmpList, 'ok'>>();
  const refresh = useCallback(async () => {
    const answer = await window.varnelo?.savedRtmp?.list?.().catch(() => undefined);
    if (answer?.ok) setList({ ...answer, items: answer.items.filter((item) => item.platform === platform) });
  }, [platform]);
  useEffect(() => void refresh(), [refresh]);
  return { isOffered, canEncrypt: list?.available, items: list?.items ?? [], refresh };
};

type SavedRtmpDestinationsProps = {
  items: readonly SavedRtmpItem[];
  editedId: string;
  onAdd: (item: SavedRtmpItem) => void;
  onEdit: (item: SavedRtmpItem) => void;
  onDelete: (item: SavedRtmpItem) => void;
};

/** The servers whose keys this computer keeps. */
export const SavedRtmpDestinations = ({ items, editedId, ...given }: SavedRtmpDestinationsProps) => {
  const { onAdd, onEdit, onDelete } = given;
  const destinations = useStudio((state) => state.destinations);
  const isRunning = useStudio(isBroadcasting);
  const { toggleDestination } = useStudioActions();
  const [deletingId, setDeletingId] = useState('');

  const remove = (item: SavedRtmpItem, press: MouseEvent) => {
    // The answer appears under the pointer that asked: a double click must not give it.
    if (press.detail > 1) return;
    onDelete(item);
  };

  return (
    <section aria-label="Saved destinations">
      <h4 className="feature__title">Saved destinations</h4>
      {items.length === 0 && (
        <p className="note">Tick "{SAVE_KEY}" and the destination stays here - add it again any time without typing.</p>
      )}
      <ul className="hub__list">
        {items.map((item) => {
          const { id, name, rtmpUrl, keyHint, lastFailedAt, lastFailure } = item;
          const setup = setupOfSaved(destinations, item);
          const selected = setup?.enabled && setup.streamKey ? setup : undefined;
          const failedOn = lastFailedAt && new Date(lastFailedAt).toLocaleDateString();
          const address = keyHint ? `${rtmpUrl} · ${keyHint}` : rtmpUrl;
          return (
            <Row
              key={id}
              icon={Server}
              iconSize="l"
              name={name}
              isSelected={id === editedId}
              more={
                failedOn ? (
                  <>
                    {address}
                    <span className="hub__warning" data-tip={lastFailure}>
                      Last broadcast failed · {failedOn}
                    </span>
                  </>
                ) : (
                  address
                )
              }
            >
              {deletingId === id ? (
                <>
                  <Button kind="danger" onClick={(press) => remove(item, press)}>
                    Delete
                  </Button>
                  <Button onClick={() => setDeletingId('')}>Keep</Button>
                </>
              ) : (
                <>
                  <RowKeys>
                    {!(isRunning && selected) && (
                      <IconButton icon={Pencil} label={`Edit ${name}`} data-tip="Edit" onClick={() => onEdit(item)} />
                    )}
                    <IconButton
                      icon={Trash2}
                      label={`Delete ${name}`}
                      data-tip="Delete from saved destinations"
                      onClick={() => setDeletingId(id)}
                    />
                  </RowKeys>
                  {selected ? (
                    <Button
                      aria-label={`Selected: ${name}`}
                      aria-pressed
                      icon={Check}
                      onClick={() => toggleDestination(selected.id)}
                    >
                      Selected
                    </Button>
                  ) : (
                    <Button aria-label={`Add ${name}`} onClick={() => onAdd(item)}>
                      Add
                    </Button>
                  )}
                </>
              )}
            </Row>
          );
        })}
      </ul>
    </section>
  );
};
