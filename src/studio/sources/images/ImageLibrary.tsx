/*
 * Joins the image layers of the production with the saved pictures of this computer into one list
 * and hands it to the image dialog. Picks and imports go straight to the shared actions. A
 * deletion first waits in local state until the operator answers a question about it.
 */
import { useMemo, useState } from 'react';
import { useStore } from '../../../store';
import { AppModal } from '../../../ui';
import { useStudio } from '../../runtime';
import { useSourceDialogs } from '../createSourceDialogs';
import { ImageLibraryDialog } from './ImageLibraryDialog';
import { type ImageItem, listImageItems } from './libraryItems';

const DeleteQuestion = ({ item, onAnswered }: { item: ImageItem; onAnswered: () => void }) => {
  const { deleteImage } = useSourceDialogs().actions;
  return (
    <AppModal
      open
      title="Delete image?"
      text={`Are you sure you want to delete ${item.name || 'this image'}?`}
      acceptText="Delete"
      declineText="Cancel"
      onConfirm={() => {
        // Clears the question first, so it closes at once and does not wait for the file to be
        // deleted.
        onAnswered();
        deleteImage(item);
      }}
      onCancel={onAnswered}
    />
  );
};

/** The image dialog for the current production and the library of this computer. */
export const ImageLibrary = () => {
  const actions = useSourceDialogs().actions;
  const layers = useStudio((state) => state.imageLayers);
  const { saved, isLoading } = useStore(useSourceDialogs().imageLibrary, (library) => library);
  const items = useMemo(() => listImageItems(layers, saved), [layers, saved]);
  // Undefined means that no question is open; either answer sets it back.
  const [toDelete, setToDelete] = useState<ImageItem>();

  return (
    <>
      <ImageLibraryDialog
        items={items}
        isLoading={isLoading}
        onImport={actions.importImageLayer}
        onPick={actions.pickImage}
        onDelete={setToDelete}
        onClose={actions.closeSourceDialog}
      />
      {toDelete && <DeleteQuestion item={toDelete} onAnswered={() => setToDelete(undefined)} />}
    </>
  );
};
