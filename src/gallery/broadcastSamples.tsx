/*
 * Puts broadcast alerts on show by giving a sample studio a state in which something has gone
 * wrong and rendering the real notices inside it. The notices without props depend on that state,
 * so each variant differs mainly in the partial state it passes. Two small factories turn one
 * changing value into a component, and most callbacks do nothing.
 */
import { GapNotice, MissedNotices, RecoveryBanner, VeroFailureModal } from '../studio/broadcast';
import type { StudioNotice, StudioState, VeroFailure } from '../studio/runtime';
import { AfterwardsNotice, CornerNotice, RefusedSignInNotice } from '../studio/workspace';
import { NoticeStack } from '../ui';
import { SampleStudio } from './sampleStudio';

const nothing = () => {};

/**
 * One state feeds several notices at once: a recovery on attempt 2 of 3, two missed matters and a
 * gap of 8 seconds. The two missed entries differ in `because`, so both a stopped and a muted
 * channel are covered.
 */
const TROUBLE: Partial<StudioState> = {
  recoveryBanner: {
    phase: 'recovering',
    message:
      'Connection interrupted - Studio is starting a fresh broadcast session. Sources, mixer, layout, and destination selection stay ready; the previous output has stopped.',
    attempt: 2,
    maxAttempts: 3,
  },
  missed: [
    { matter: 'stopped Piano', because: 'stopped', channels: ['Piano'], since: 0, lastAt: 9000 },
    { matter: 'muted Mic', because: 'muted', channels: ['Mic'], since: 0, lastAt: 9000 },
  ],
  veroGapSeconds: 8,
};

const RECORDED: StudioNotice = {
  title: 'Recording saved',
  text: 'Saved to:\nHarbour Nights 20-55-04.mp4',
  acceptText: 'Open',
  action: { kind: 'reveal-recording', filePath: 'Harbour Nights 20-55-04.mp4' },
  isDone: true,
};
/**
 * Both keys are present but undefined, so the corner notice is shown with no way to reveal a file.
 */
const NO_FOLDERS = { snapshot: undefined, recording: undefined };

export const Alerts = () => (
  <SampleStudio state={TROUBLE}>
    <main>
      <NoticeStack>
        <AfterwardsNotice asks="otp" />
        <GapNotice />
        <RecoveryBanner />
        <MissedNotices onOpenMixer={nothing} />
        <CornerNotice notice={RECORDED} closeNoticeModal={nothing} showNoticeModal={nothing} reveal={NO_FOLDERS} />
      </NoticeStack>
    </main>
  </SampleStudio>
);

/**
 * Returns a component instead of an element. It is called once for each export when the module
 * loads, so the component type stays the same between renders and React does not mount it again.
 */
const refusedSignIn = (isRecordingLocal: boolean) => () => (
  <SampleStudio state={{ isRecordingLocal }}>
    <main>
      <NoticeStack>
        <RefusedSignInNotice onSignInAgain={nothing} />
      </NoticeStack>
    </main>
  </SampleStudio>
);
export const RefusedSignIn = refusedSignIn(false);
export const RefusedDuringShow = refusedSignIn(true);

const failed = (veroFailure: VeroFailure) => () => (
  <SampleStudio state={{ veroFailure }}>
    <main>
      <VeroFailureModal />
    </main>
  </SampleStudio>
);

export const Failed = failed({ message: 'Your live stream failed. Please try again.' });

/**
 * Held in a constant because the failure carries the same sentence twice, as its message and
 * inside `terminal`. `Failed` leaves `terminal` out, so the two exports cover a failure with and
 * without final details.
 */
const userReason = 'The connection to the streaming server was lost and did not come back.';
export const GivenUp = failed({
  message: userReason,
  terminal: {
    title: 'Broadcast Ended Unexpectedly',
    userReason,
    technicalReason: 'socket-lost',
    stage: 'media-server',
    attempts: 3,
    maxAttempts: 3,
    destinations: ['Town hall screen'],
  },
});
