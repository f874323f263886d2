/*
 * Reads the saved servers of one platform through the desktop bridge and lists them. The hook
 * belongs to the setup page, which passes the items down here and calls refresh after a deletion.
 * Each saved item is matched with a destination of the production to tell whether it is selected;
 * adding, editing and deleting are left to the page.
 */
import { useCallback, useEffect, useState } from 'react';
import type { SavedRtmpItem, SavedRtmpList } from '../../../../bridge/broadcast/savedRtmp';
import { isBroadcasting, useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { setupOfSaved } from '../savedRtmp';
import { RtmpRow } from './RtmpRow';

export const SAVE_KEY = 'Save stream key on this computer';

/** The saved destinations of one platform, and whether this computer can encrypt their keys. */
export const useSavedRtmp = (platform: string) => {
  // In a plain browser the bridge is absent, and the page then leaves out the checkbox and this
  // list.
  const isOffered = window.varnelo?.savedRtmp !== undefined;
  // Undefined until the first answer, so canEncrypt has three states: the page disables the
  // checkbox while it is unknown, but blames the computer only when it is false.
  const [list, setList] = useState<Omit<SavedRtmpList, 'ok'>>();
  // A failed or rejected read leaves the former list in place instead of emptying it. The platform
  // is a dependency, so a change of platform reads the list again.
  const refresh = useCallback(async () => {
    const answer = await window.varnelo?.savedRtmp?.list?.().catch(() => undefined);
    if (answer?.ok) setList({ ...answer, items: answer.items.filter((item) => item.platform === platform) });
  }, [platform]);
  // "void" drops the promise, because an effect may return only a cleanup function.
  useEffect(() => void refresh(), [refresh]);
  return { isOffered, canEncrypt: list?.available, items: list?.items ?? [], refresh };
};

type SavedRtmpDestinationsProps = {
  canSave: boolean;
  items: readonly SavedRtmpItem[];
  editedId: string;
  onAdd: (item: SavedRtmpItem) => void;
  onEdit: (item: SavedRtmpItem) => void;
  onDelete: (item: SavedRtmpItem) => void;
};

/** Lists the servers whose stream keys are saved on this computer. */
export const SavedRtmpDestinations = ({ canSave, items, editedId, ...given }: SavedRtmpDestinationsProps) => {
  const { onAdd, onEdit, onDelete } = given;
  const destinations = useStudio((state) => state.destinations);
  const isRunning = useStudio(isBroadcasting);
  const { toggleDestination } = useDestinations().actions;
  // Items saved earlier are still listed when encryption is not available, so they can be deleted.
  if (!canSave && items.length === 0) return null;

  return (
    <section aria-label="Saved destinations">
      <h4 className="feature__title">Saved destinations</h4>
      {items.length === 0 && (
        <p className="note">With "{SAVE_KEY}", the destination stays here - add it again any time without typing.</p>
      )}
      <ul className="hub__list">
        {items.map((item) => {
          const { id, name, rtmpUrl, keyHint, lastFailedAt, lastFailure } = item;
          const setup = setupOfSaved(destinations, item);
          // A destination that is on but has no key counts as not selected, so the row offers
          // "Add" and the saved item can be added again.
          const selected = setup?.enabled && setup.streamKey ? setup : undefined;
          // Without a recorded failure this stays falsy and no warning is drawn.
          const failedOn = lastFailedAt && new Date(lastFailedAt).toLocaleDateString();
          const address = keyHint ? `${rtmpUrl} · ${keyHint}` : rtmpUrl;
          return (
            <RtmpRow
              key={id}
              name={name}
              more={
                <>
                  {address}
                  {failedOn && (
                    <span className="hub__warning" data-tip={lastFailure}>
                      Last broadcast failed · {failedOn}
                    </span>
                  )}
                </>
              }
              isEdited={id === editedId}
              isSelected={selected !== undefined}
              onAdd={() => onAdd(item)}
              onDeselect={() => selected && toggleDestination(selected.id)}
              onEdit={isRunning && selected ? undefined : () => onEdit(item)}
              onDelete={() => onDelete(item)}
              deleteTip="Delete from saved destinations"
            />
          );
        })}
      </ul>
    </section>
  );
};
