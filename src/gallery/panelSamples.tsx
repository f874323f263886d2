/*
 * Shows the workspace panels when they are empty, when something is wrong, and as filled cards and
 * stages. Nearly all of it is plain props on real components. The exception is the chat panel in
 * `PanelsInTrouble`, where a child throws while it renders so that the error boundary has a real
 * failure to show.
 */
import { Eye, Film, MessageSquare, Radio, ScrollText, Video, VideoOff } from 'lucide-react';
import { useState } from 'react';
import { AudienceCard, GuestRoomSummaryCard, StageFrame, StreamHealthCard } from '../studio/workspace/cards';
import { Button, EmptyState, IconButton, Panel, PanelErrorBoundary, Row } from '../ui';
import { BusyDestinations } from './BusyDestinations';

const nothing = () => {};

/**
 * Covers the forms of an empty panel: with a button, with a text, and with a title alone. The
 * first also has a footer, whose button is disabled as there is no destination.
 */
export const EmptyPanels = () => (
  <main className="panels">
    <Panel
      label="Destinations"
      foot={
        <Button kind="main" size="l" isWide disabled>
          Go Vero
        </Button>
      }
    >
      <EmptyState icon={Radio} title="Add destination" text="Connect a platform or custom RTMP output">
        <Button>Connect destination</Button>
      </EmptyState>
    </Panel>
    <Panel label="Chat">
      <EmptyState
        icon={MessageSquare}
        title="No messages yet"
        text="Messages from active destinations will appear here."
      />
    </Panel>
    <Panel label="Event log">
      <EmptyState icon={ScrollText} title="No Studio events have been logged yet." />
    </Panel>
  </main>
);

/** Fails until the operator presses "Retry". */
const Broken = ({ isBroken }: { isBroken: () => boolean }) => {
  // Has to throw during render, because React error boundaries do not catch errors from event
  // handlers. The flag comes as a function, so each attempt reads its value at that moment and not
  // the one from when the element was made.
  if (isBroken()) throw new Error('The messages could not be drawn.');
  return <EmptyState icon={MessageSquare} title="No messages yet" />;
};

export const PanelsInTrouble = () => {
  // The object is changed in place and the setter is left out, so clearing the flag renders
  // nothing by itself. The state only keeps the same object across renders.
  const [broken] = useState({ isBroken: true });
  return (
    <main className="panels">
      <Panel label="Sources">
        <ul>
          <Row icon={Video} name="Table" more="Camera · reconnect required" tally="alert">
            <Button kind="danger" size="s">
              Reconnect
            </Button>
          </Row>
          <Row icon={Video} name="Stage" more="Camera" tally="air">
            <IconButton icon={Eye} label="Hide Stage" />
          </Row>
          <Row icon={Film} name="Harbour film" more="Media · file missing" tally="alert">
            <Button kind="danger" size="s">
              Relink media file
            </Button>
          </Row>
        </ul>
      </Panel>
      <Panel label="Destinations">
        <ul>
          <BusyDestinations />
        </ul>
      </Panel>
      <Panel label="Add camera">
        <EmptyState
          isAlert
          icon={VideoOff}
          title="Camera preview is unavailable."
          text="Start the virtual camera or close any other app using this camera, then try again."
        />
      </Panel>
      <Panel label="Chat">
        <PanelErrorBoundary
          label="Chat"
          onError={() => {
            // Cleared only once the boundary has reported the failure, so the error stays on show
            // and the next attempt succeeds. Clearing it while `Broken` renders would be too
            // early: React may render a component again before it gives up, and that second try
            // would pass.
            broken.isBroken = false;
          }}
        >
          <Broken isBroken={() => broken.isBroken} />
        </PanelErrorBoundary>
      </Panel>
    </main>
  );
};

/**
 * Health and audience each appear twice, once on air with figures and once off air with empty
 * ones, where `sessionAnalytics` is null. The current figures match the end of their histories:
 * latency 42, bitrate 6150, and 3 dropped of 600 frames, which is 0.5 percent. The bitrate falls
 * to 4200 at the same position where the drops rise to 1.4. The audience adds up to 1060, below
 * the peak of 1204.
 */
export const Cards = () => (
  <main className="panels">
    <Panel label="Stream health">
      <StreamHealthCard
        isVero
        networkHealth={{ online: true, latencyMs: 42 }}
        metrics={{ frame: 600, drop: 3, bitrateKbps: 6150 }}
        history={{
          latencyMs: [40, 41, 39, 44, 42, 40, 58, 41, 42],
          bitrateKbps: [6100, 6200, 6150, 6180, 4200, 5900, 6150],
          dropPercent: [0, 0, 0, 0, 1.4, 0.2, 0, 0.5],
        }}
      />
    </Panel>
    <Panel label="Stream health">
      <StreamHealthCard isVero={false} networkHealth={{ online: false }} metrics={{}} />
    </Panel>
    <Panel label="Audience">
      <AudienceCard
        isVero
        viewCount={{ youtube: { count: 742 }, facebook: { count: 318 } }}
        sessionAnalytics={{ peakViewers: 1204, chatMessagesTotal: 86 }}
        reactionCount={412}
        onOpenStatistics={nothing}
      />
    </Panel>
    <Panel label="Audience">
      <AudienceCard
        isVero={false}
        viewCount={{}}
        sessionAnalytics={null}
        reactionCount={0}
        onOpenStatistics={nothing}
      />
    </Panel>
    <Panel label="Guest room">
      <GuestRoomSummaryCard
        relays={[
          { guestName: 'Ada Lind', stage: 'hidden' },
          { guestName: 'Tomas Reyne', stage: 'program' },
        ]}
        onOpenGuestRoom={nothing}
      />
    </Panel>
  </main>
);

/**
 * The program stage gets a plain block as its picture, while both previews get null and show the
 * stage without content, once in landscape and once in portrait.
 */
export const Stages = () => (
  <main className="stages">
    <Panel label="Preview">
      <StageFrame
        bus="preview"
        previewContent={null}
        programContent={null}
        isPortrait={false}
        hasSources={false}
        onAddSource={nothing}
      />
    </Panel>
    <Panel label="Vero">
      <StageFrame
        bus="program"
        previewContent={null}
        programContent={<div className="look" />}
        isPortrait={false}
        hasSources={false}
        onAddSource={nothing}
      />
    </Panel>
    <Panel label="Preview">
      <StageFrame
        bus="preview"
        previewContent={null}
        programContent={null}
        isPortrait
        hasSources={false}
        onAddSource={nothing}
      />
    </Panel>
  </main>
);
