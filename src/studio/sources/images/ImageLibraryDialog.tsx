/*
 * Draws the image library: a search field, an import button, tabs and a grid of pictures. Search
 * text, tab and import progress live here, while the items come from the parent and picks,
 * deletions and closing are reported back to it. The visible list is worked out from these on each
 * render, so a change of the items shows up without further steps.
 */
import '../sources.css';
import { ImageOff, Images, Trash2, Upload } from 'lucide-react';
import { useState } from 'react';
import { loadableAddress } from '../../../config/localMedia';
import { Button, EmptyState, Icon, IconButton, SourceDialogShell, Tabs, TextField } from '../../../ui';
import { filterImageItems, IMAGE_TABS, type ImageItem, type ImageTab } from './libraryItems';

type ImageLibraryDialogProps = {
  items: readonly ImageItem[];
  isLoading: boolean;
  onImport: () => Promise<void>;
  onPick: (item: ImageItem) => void;
  onDelete: (item: ImageItem) => void;
  onClose: () => void;
};

/**
 * The id of a tab is also its visible label, so renaming one changes both the filter value and the
 * text.
 */
const TABS = IMAGE_TABS.map((id) => ({ id, label: id }));

const Thumbnail = ({ picture }: { picture: string }) => {
  // An address that is empty never reaches the img element, and one that fails to load sets this
  // flag; both end in the placeholder icon.
  const [isBroken, setBroken] = useState(false);
  return (
    <span className="image-item__picture">
      {picture && !isBroken ? (
        <img
          src={loadableAddress(picture)}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          onError={() => setBroken(true)}
        />
      ) : (
        <Icon of={ImageOff} size="l" />
      )}
    </span>
  );
};

/**
 * Appears only when the grid has nothing to show, so pictures already listed stay visible during a
 * reload.
 */
const NoImages = ({ isLoading }: { isLoading: boolean }) =>
  isLoading ? (
    <EmptyState icon={Images} title="Loading images…" text="Reading your Studio image library." />
  ) : (
    <EmptyState icon={Images} title="No images yet" text="Import an image to add it to this production." />
  );

export const ImageLibraryDialog = ({
  items,
  isLoading,
  onImport,
  onPick,
  onDelete,
  onClose,
}: ImageLibraryDialogProps) => {
  const [search, setSearch] = useState('');
  const [tab, setTab] = useState<ImageTab>('All');
  const [isImporting, setImporting] = useState(false);
  const shown = filterImageItems(items, tab, search);
  const importImage = () => {
    setImporting(true);
    // Runs on success and on failure, so the button does not stay busy after a failed import.
    onImport().finally(() => setImporting(false));
  };

  // The delete button stands beside the pick button and not inside it, so a click on the bin does
  // not also pick the picture. An item in the group 'On stage' carries the tally value 'next'.
  return (
    <SourceDialogShell
      title="Image library"
      description="Import images and reuse images already in this Studio session."
      isWide
      bodyClassName="image-library"
      onClose={onClose}
    >
      <div className="image-library__bar">
        <TextField label="Search images" hideLabel placeholder="Search images" value={search} onChange={setSearch} />
        <Button kind="main" icon={Upload} isBusy={isImporting} onClick={importImage}>
          Import image
        </Button>
      </div>
      <Tabs label="Images" tabs={TABS} selected={tab} onSelect={setTab} />
      {shown.length === 0 ? (
        <NoImages isLoading={isLoading} />
      ) : (
        <ul className="image-library__grid scroll">
          {shown.map((item) => (
            <li key={item.id} className="image-item" data-tally={item.group === 'On stage' ? 'next' : undefined}>
              <button type="button" className="image-item__pick" onClick={() => onPick(item)}>
                <Thumbnail picture={item.picture} />
                <span className="row__name">{item.name}</span>
                <span className="row__more">{item.detail}</span>
              </button>
              <IconButton icon={Trash2} label={`Delete ${item.name}`} onClick={() => onDelete(item)} />
            </li>
          ))}
        </ul>
      )}
    </SourceDialogShell>
  );
};
