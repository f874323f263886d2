/*
 * Lists the web pages used before, so that one can be picked for a new overlay, searched for or
 * removed from the list. The list is read when the dialog appears and again after each removal;
 * the search then filters the loaded items in memory, without another request. Picking a page
 * hands the whole item to the caller, which decides what opens next. What the grid shows follows
 * from two states, the loaded items and the search text.
 */
import { Globe, Plus, Trash2 } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import type { WebLibraryItem } from '../../../../bridge/media/webOverlay';
import { searchable } from '../../../typedText';
import { Button, EmptyState, Icon, IconButton, SourceDialogShell, TextField } from '../../../ui';
import { urlHost } from '../../webOverlays';

type WebLayerLibraryDialogProps = {
  listLibrary: () => Promise<{ ok: boolean; items: WebLibraryItem[] }>;
  forgetPage: (url: string) => Promise<unknown>;
  onPick: (item: WebLibraryItem) => void;
  onImport: () => void;
  onClose: () => void;
};

/**
 * The order of the tests matters: until the first answer there are no items either, so loading has
 * to be ruled out before the list can be called empty.
 */
const NoPages = ({ isLoading, hasPages }: { isLoading: boolean; hasPages: boolean }) => {
  if (isLoading) return <EmptyState icon={Globe} title="Loading pages…" />;
  if (hasPages) return <EmptyState icon={Globe} title="Nothing matches" text="Clear the search to see them all." />;
  return (
    <EmptyState
      icon={Globe}
      title="No web overlays yet"
      text="Studio remembers the address and the setup of each page that you add, never a copy of the page."
    />
  );
};

export const WebLayerLibraryDialog = (props: WebLayerLibraryDialogProps) => {
  const { listLibrary, forgetPage, onPick, onImport, onClose } = props;
  // Undefined until the first answer, which `NoPages` shows as loading; an empty array means that
  // there is nothing in the library.
  const [items, setItems] = useState<readonly WebLibraryItem[]>();
  const [search, setSearch] = useState('');
  // As an effect event it uses the `listLibrary` of the latest render, so the effect below can run
  // once on mount without naming it as a dependency.
  const load = useEffectEvent(async () => setItems((await listLibrary()).items));
  useEffect(() => void load(), []);

  // Both sides of the comparison go through `searchable`, and a page stays if either its address
  // or its name contains the search.
  const wanted = searchable(search.trim());
  const shown = (items ?? []).filter(({ url, name }) => [url, name].some((text) => searchable(text).includes(wanted)));
  // The row stays until the list has been read again, so what is shown comes from the library and
  // not from a guess about the removal.
  const forget = async (url: string) => {
    await forgetPage(url);
    setItems((await listLibrary()).items);
  };

  return (
    <SourceDialogShell
      title="Web overlay library"
      description="Add a web page, or choose one that you have used before."
      isWide
      bodyClassName="image-library web-library"
      onClose={onClose}
    >
      <div className="image-library__bar">
        <TextField label="Search pages" hideLabel placeholder="Search pages" value={search} onChange={setSearch} />
        <Button kind="main" icon={Plus} onClick={onImport}>
          New web overlay
        </Button>
      </div>
      {shown.length === 0 ? (
        <NoPages isLoading={!items} hasPages={Boolean(items?.length)} />
      ) : (
        <ul className="image-library__grid scroll">
          {shown.map((item) => {
            const { url, name, width, height } = item;
            return (
              <li key={url} className="image-item">
                <button type="button" className="image-item__pick" title={url} onClick={() => onPick(item)}>
                  <span className="image-item__picture">
                    <Icon of={Globe} size="l" />
                  </span>
                  <span className="row__name">{name || urlHost(url)}</span>
                  <span className="row__more">
                    {urlHost(url)} · {width}×{height}
                  </span>
                </button>
                <IconButton
                  icon={Trash2}
                  label={`Remove ${name || url} from the library`}
                  title="Remove from this list. The page itself is untouched."
                  onClick={() => forget(url)}
                />
              </li>
            );
          })}
        </ul>
      )}
    </SourceDialogShell>
  );
};
