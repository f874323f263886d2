/*
 * Lists the files of one kind that the library remembers, and lets the operator pick, play, remove
 * or import one. The list is read when the dialog opens and again after a removal; search and
 * filter then work on the copy held here. What happens to a picked or imported file is up to the
 * parent, through onPick and onBrowse.
 */
import '../media.css';
import { FileHeadphone, FileX, Film, Trash2, Upload } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import type { MediaKind, MediaLibraryItem } from '../../../../bridge/media/media';
import { searchable } from '../../../typedText';
import { Button, EmptyState, Icon, IconButton, SourceDialogShell, Tabs, TextField } from '../../../ui';
import { extensionOf, formatFileSize } from '../files/mediaFiles';
import { MediaAudition } from './MediaAudition';
import { MediaTileFrame } from './MediaTileFrame';

/**
 * Serves as tab ids, tab labels and the Filter type at once. isShown compares with these words, so
 * a renamed one has to be changed there too.
 */
const FILTERS = ['All', 'Available', 'Missing'] as const;
type Filter = (typeof FILTERS)[number];
const TABS = FILTERS.map((id) => ({ id, label: id }));

/**
 * Kind, filter and search must all agree. With "Missing", the comparison with "Available" is
 * false, so just the items whose exists is false get through. The name and the search text both go
 * through searchable, so that they are compared in the same form.
 */
const isShown = (item: MediaLibraryItem, kind: MediaKind, filter: Filter, search: string): boolean =>
  item.kind === kind &&
  (filter === 'All' || item.exists === (filter === 'Available')) &&
  searchable(item.fileName).includes(searchable(search.trim()));

/**
 * Shows one of three things: a note for a missing file, an icon for audio, or a frame for video. A
 * frame is asked for only if the file exists.
 */
const Thumbnail = ({ filePath, kind, exists }: MediaLibraryItem) => (
  <span className="media-item__picture">
    {!exists && (
      <>
        <Icon of={FileX} size="l" />
        <span className="legend">file missing</span>
      </>
    )}
    {exists && kind === 'audio' && <Icon of={FileHeadphone} size="l" />}
    {exists && kind === 'video' && <MediaTileFrame filePath={filePath} />}
  </span>
);

type ItemProps = { item: MediaLibraryItem; onPick: () => void; onForget: () => void };

/**
 * A missing file can't be picked or played, but it can still be removed from the list.
 */
const Item = ({ item, onPick, onForget }: ItemProps) => {
  const { filePath, fileName, kind, sizeBytes, exists } = item;
  // Empty parts are dropped, so an unknown extension or size leaves no stray dot.
  const detail = [extensionOf(fileName).toUpperCase(), formatFileSize(sizeBytes)].filter(Boolean).join(' · ');
  return (
    <li className="media-item">
      <button
        type="button"
        className="media-item__pick"
        disabled={!exists}
        data-tip={exists ? filePath : `${filePath} - no longer at this location`}
        onClick={onPick}
      >
        <Thumbnail {...item} />
        <span className="row__name">{fileName}</span>
        <span className="row__more">{detail}</span>
      </button>
      {exists && <MediaAudition filePath={filePath} kind={kind} name={fileName} />}
      <IconButton
        icon={Trash2}
        label={`Remove ${fileName} from the library`}
        data-tip="Remove from this list. The file itself is not deleted."
        onClick={onForget}
      />
    </li>
  );
};

type Listed = { ok: boolean; items: MediaLibraryItem[] };

const useLibrary = (listLibrary: () => Promise<Listed>) => {
  // Undefined until the first answer has come. This is how the dialog tells "Loading" from a
  // library that is empty.
  const [items, setItems] = useState<MediaLibraryItem[]>();
  // Changes only together with listLibrary. A parent that passes a new function on each render
  // would cause a new reading each time, so it should pass a stable one.
  const read = useCallback(async () => {
    const listed = await listLibrary();
    // A listing that failed is treated as an empty one, so that the loading note goes away.
    setItems(listed.ok ? listed.items : []);
  }, [listLibrary]);
  // "void" matters here: React takes what an effect returns for its cleanup, and a promise is not
  // one.
  useEffect(() => void read(), [read]);
  return { items, read };
};

type MediaLibraryDialogProps = {
  kind: MediaKind;
  listLibrary: () => Promise<Listed>;
  forgetFile: (filePath: string) => Promise<unknown>;
  onPick: (item: MediaLibraryItem) => void;
  /**
   * Has to settle in the end, as the Import button stays busy until then.
   */
  onBrowse: () => Promise<unknown>;
  onClose: () => void;
};

/** The files of one kind that were used before. Studio only remembers where they are, so some may be missing. */
export const MediaLibraryDialog = ({
  kind,
  listLibrary,
  forgetFile,
  onPick,
  onBrowse,
  onClose,
}: MediaLibraryDialogProps) => {
  // A removal calls read once forgetFile is done, so the list shows what the library really holds
  // and not a guess made here.
  const { items, read } = useLibrary(listLibrary);
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<Filter>('All');
  const [isBrowsing, setBrowsing] = useState(false);
  // If this is empty, there are three possible reasons, each with its own text below: still
  // loading, files of this kind that don't match, or no file of this kind.
  const shown = (items ?? []).filter((item) => isShown(item, kind, filter, search));
  const icon = kind === 'audio' ? FileHeadphone : Film;

  const browse = () => {
    setBrowsing(true);
    // finally also runs after a cancel or a failure, so the button can be used again in each case.
    void onBrowse().finally(() => setBrowsing(false));
  };

  return (
    <SourceDialogShell
      title={kind === 'audio' ? 'Audio library' : 'Video library'}
      description={`Import ${kind} files and reuse the ones already used in this production.`}
      isWide
      bodyClassName="media-library"
      onClose={onClose}
    >
      <div className="media-library__bar">
        <TextField
          label={`Search ${kind}`}
          hideLabel
          placeholder={`Search ${kind}`}
          value={search}
          onChange={setSearch}
        />
        <Button kind="main" icon={Upload} isBusy={isBrowsing} onClick={browse}>
          Import {kind}
        </Button>
      </div>
      <Tabs label={`${kind} files`} tabs={TABS} selected={filter} onSelect={setFilter} />
      {shown.length > 0 && (
        <ul className="media-library__grid scroll">
          {shown.map((item) => (
            <Item
              key={item.filePath}
              item={item}
              onPick={() => onPick(item)}
              onForget={() => void forgetFile(item.filePath).then(read)}
            />
          ))}
        </ul>
      )}
      {shown.length === 0 && !items && <EmptyState icon={icon} title={`Loading ${kind}…`} />}
      {shown.length === 0 && items?.some((item) => item.kind === kind) && (
        <EmptyState icon={icon} title="Nothing matches" text="Clear the search or choose another filter." />
      )}
      {shown.length === 0 && items && !items.some((item) => item.kind === kind) && (
        <EmptyState
          icon={icon}
          title={`No ${kind} yet`}
          text={`Import ${kind} to add it to this production. The file stays where it is - Studio keeps a reference, never a copy.`}
        />
      )}
    </SourceDialogShell>
  );
};
