/*
 * Handles the pictures of tickets: choosing them for a draft, showing those of a message already
 * sent, and enlarging one. The picker keeps no list of its own; files go to the drafts store under
 * the draft's key and come back as shots with an address. Both rows of thumbnails report a click
 * as the whole list of addresses and a position, which is what the lightbox needs to step to the
 * neighbours.
 */
import { ChevronLeft, ChevronRight, ImagePlus, X } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import { useStore } from '../../../store';
import { Button, DialogFrame, IconButton } from '../../../ui';
import { useSupport } from '../createSupport';
import { draftOf } from '../drafts';
import { MOST_SCREENSHOTS } from '../ticketRules';

export type Preview = { addresses: readonly string[]; index: number };
export type OnPreview = (addresses: readonly string[], index: number) => void;

/** Chooses the screenshots of one draft. */
export const ScreenshotPicker = ({ draftKey, onPreview }: { draftKey: string; onPreview: OnPreview }) => {
  const { drafts, actions } = useSupport();
  const { shots, isBusy } = useStore(drafts, draftOf(draftKey));
  // The file input is hidden, and the visible button clicks it through this ref. Its accept
  // attribute only narrows what the file dialog offers and is no check of the files.
  const chooser = useRef<HTMLInputElement>(null);
  // In the same order as shots, so the position of a thumbnail is also its position in this list.
  const addresses = shots.map(({ url }) => url);
  return (
    <div className="support__shots">
      <input
        ref={chooser}
        type="file"
        aria-label="Choose screenshots"
        accept="image/png,image/jpeg"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          // The files are copied into an array first, because the reset below empties the input's
          // selection. A missing list counts as no files.
          actions.addScreenshots(draftKey, [...(currentTarget.files ?? [])]);
          // Otherwise the same file could not be chosen again.
          currentTarget.value = '';
        }}
      />
      <Button
        icon={ImagePlus}
        disabled={isBusy || shots.length >= MOST_SCREENSHOTS}
        onClick={() => chooser.current?.click()}
      >
        Screenshots {shots.length}/{MOST_SCREENSHOTS}
      </Button>
      {shots.map(({ id, url, file }, index) => (
        <span key={id} className="support__shot">
          <button type="button" aria-label={`Preview ${file.name}`} onClick={() => onPreview(addresses, index)}>
            <img src={url} alt="" />
          </button>
          <IconButton
            icon={X}
            label={`Remove ${file.name}`}
            disabled={isBusy}
            onClick={() => actions.removeScreenshot(draftKey, id)}
          />
        </span>
      ))}
    </div>
  );
};

export const TicketAttachmentThumbs = ({
  addresses,
  onPreview,
}: {
  /**
   * An address also serves as the React key, so the list should hold it only once. An empty list
   * shows nothing, not even the wrapper.
   */
  addresses: readonly string[];
  onPreview: OnPreview;
}) =>
  addresses.length > 0 && (
    <div className="support__shots">
      {addresses.map((address, index) => (
        <span key={address} className="support__shot">
          <button type="button" aria-label={`Screenshot ${index + 1}`} onClick={() => onPreview(addresses, index)}>
            <img src={address} alt="" loading="lazy" />
          </button>
        </span>
      ))}
    </div>
  );

/** Shows one screenshot as large as the window allows. The arrow keys show the others. */
export const ScreenshotLightbox = ({ preview, onClose }: { preview: Preview; onClose: () => void }) => {
  const { addresses } = preview;
  // The preview gives only the starting position; a later change of preview.index has no effect
  // while the lightbox stays mounted.
  const [index, setIndex] = useState(preview.index);
  const id = useId();
  const count = addresses.length;
  // Steps around the ends. Adding count keeps the sum from going negative: of 3 pictures, one back
  // from 0 is (0 - 1 + 3) % 3 = 2, and one on from 2 is (2 + 1 + 3) % 3 = 0.
  const move = (by: number) => setIndex((now) => (now + by + count) % count);
  // An effect event sees the current count without being a dependency, so the listener below is
  // added once and not after each render.
  const follow = useEffectEvent((event: KeyboardEvent) => {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Other keys have no entry and pass through untouched, Escape among them. So do the arrows if
    // there is no other picture to show.
    if (!by || count < 2) return;
    event.preventDefault();
    // The listener runs in the capture phase on the window, so stopping here keeps the key from
    // the elements inside the page.
    event.stopPropagation();
    move(by);
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => follow(event);
    // The clean-up has to name the same function and the same capture flag, or the listener would
    // stay behind.
    window.addEventListener('keydown', listener, { capture: true });
    return () => window.removeEventListener('keydown', listener, { capture: true });
  }, []);

  return (
    <DialogFrame className="support__lightbox" labelledBy={id} onClose={onClose} isTopmost>
      <header className="support__lightbox-bar">
        <span id={id} hidden>
          Screenshot preview
        </span>
        {count > 1 && (
          <>
            <IconButton icon={ChevronLeft} size="l" label="Previous screenshot" onClick={() => move(-1)} />
            <span>
              {index + 1} / {count}
            </span>
            <IconButton icon={ChevronRight} size="l" label="Next screenshot" onClick={() => move(1)} />
          </>
        )}
        <IconButton icon={X} size="l" label="Close preview" data-first-focus onClick={onClose} />
      </header>
      <img src={addresses[index]} alt={`Screenshot ${index + 1} of ${count}`} />
    </DialogFrame>
  );
};
