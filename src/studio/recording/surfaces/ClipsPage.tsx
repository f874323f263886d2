/*
 * Draws the replay page purely from its props: a note on the buffer, the choice of clip length,
 * the saved clips and the buttons at the foot. The `buffer` state picks the note and the label of
 * the main button from one table, while the parent decides what a press does. It holds no state,
 * so a new length or a new clip shows only once the parent passes it in.
 */
import type { Clip } from '../../../../bridge/media/recording';
import { Button, EmptyState, PageSection, Row, Segments, SurfacePage, sizeText } from '../../../ui';
import { REPLAY_LENGTHS } from '../fragments';
import { clipTitle } from './figures';

/**
 * Segments gets its values as strings, so a length of 15 goes in as "15" with the label "15 s",
 * and `onChange` turns it back with Number.
 */
const LENGTHS = REPLAY_LENGTHS.map((seconds) => ({ value: String(seconds), label: `${seconds} s` }));

/**
 * The keys are the states that `buffer` may have, since its type is taken from this table: a new
 * state needs its texts here first. The button text of `empty` also labels the second button that
 * appears in the `stopped` state.
 */
const BUFFER = {
  empty: {
    note: 'Start the replay buffer now, or it will start automatically when the broadcast begins.',
    button: 'Start replay buffer',
  },
  failed: {
    note: 'The replay buffer has stopped. Studio tries to start it again within a minute. You can also start it now.',
    button: 'Start replay buffer',
  },
  preparing: { note: 'The first seconds are being collected…', button: 'Preparing…' },
  stopped: { note: 'The end of your last broadcast can still be saved.', button: 'Create clip' },
  available: { note: 'You can save the last 30 seconds of Vero at any time.', button: 'Create clip' },
};

type ClipsPageProps = {
  /**
   * Two states change more than the texts: `preparing` makes the main button busy, and `stopped`
   * adds a button that starts the buffer.
   */
  buffer: keyof typeof BUFFER;
  seconds: number;
  clips: readonly Clip[];
  /** Shown instead of an empty list. */
  emptyText: string;
  /**
   * Must fit the label that `buffer` selects: it creates a clip under "Create clip" and starts the
   * buffer under "Start replay buffer".
   */
  onPress: () => void;
  /**
   * Used only in the `stopped` state, where the main button is taken by saving the end of the last
   * broadcast.
   */
  onStart: () => void;
  onSeconds: (seconds: number) => void;
  /**
   * If undefined, the clips are still listed, but their "Show file" buttons are disabled.
   */
  onReveal: ((clip: Clip) => void) | undefined;
};

/** The page with the replay buffer and the saved clips. */
export const ClipsPage = ({ buffer, seconds, clips, emptyText, onReveal, ...props }: ClipsPageProps) => (
  <>
    <SurfacePage>
      <PageSection title="Instant replay buffer">
        <p className="note">{BUFFER[buffer].note}</p>
        <div className="clip-length">
          <Segments
            label="Replay length"
            options={LENGTHS}
            value={String(seconds)}
            onChange={(value) => props.onSeconds(Number(value))}
          />
        </div>
      </PageSection>
      <PageSection title="Recent clips">
        <div className="clip-list scroll">
          {clips.length === 0 && <EmptyState text={emptyText} />}
          <ul aria-label="Recent clips">
            {clips.map((clip) => (
              <Row
                key={clip.filePath}
                picture={<span className="clip-thumbnail">Clip</span>}
                name={clipTitle(clip.name)}
                more={`${sizeText(clip.bytes)} · ${new Date(clip.createdAt).toLocaleString()}`}
              >
                <Button size="s" disabled={!onReveal} onClick={() => onReveal?.(clip)}>
                  Show file
                </Button>
              </Row>
            ))}
          </ul>
        </div>
      </PageSection>
    </SurfacePage>
    <footer className="dialog__foot">
      <p className="note grow">Each clip is saved as a video file. Studio cannot edit or publish it.</p>
      {buffer === 'stopped' && <Button onClick={props.onStart}>{BUFFER.empty.button}</Button>}
      <Button kind="main" isBusy={buffer === 'preparing'} onClick={props.onPress}>
        {BUFFER[buffer].button}
      </Button>
    </footer>
  </>
);
