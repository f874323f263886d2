/*
 * Connects the recording page and the clips page to the studio state, the recording actions and
 * the host's bridge. What the host knows, such as folder, disk space and the list of clips, is
 * read into local state; what the studio knows comes from the store and redraws the pages by
 * itself. The bridge may lack any of these calls, so each is optional and its absence ends in an
 * empty value, a message or a disabled button.
 */
import '../recording.css';
import { useEffect, useState } from 'react';
import type { ClipList } from '../../../../bridge/media/recording';
import { useNotices, useStudio } from '../../runtime';
import { useRecording } from '../createRecording';
import { readReplaySeconds, writeReplaySeconds } from '../fragments';
import { recordedQuality } from '../programStream';
import { nextFileNotice } from '../texts';
import { ClipsPage } from './ClipsPage';
import type { DiskSpace } from './figures';
import { RecordingPage } from './RecordingPage';

const READ_EVERY_MS = 10_000;

/**
 * `space` is absent before the first reading and whenever the host does not answer with `ok`.
 */
type Place = { folder: string; space?: DiskSpace };

/**
 * Asks for both at once. Without a bridge both answers are undefined, which gives an empty folder
 * and no space; the page then shows "Not selected".
 */
const readPlace = async (): Promise<Place> => {
  const host = window.varnelo?.recording;
  const [place, storage] = await Promise.all([host?.getFolder?.(), host?.getStorage?.()]);
  return { folder: place?.folder ?? '', space: storage?.ok ? storage : undefined };
};

/**
 * While a recording starts, `isRecordingLocal` is already true and `recordingStartedAt` still
 * null. That pair makes the button busy.
 */
export const Recording = () => {
  const { setRecordLocally, startLocalRecording, toggleLocalRecording } = useRecording().actions;
  const isRecording = useStudio((state) => state.isRecordingLocal);
  const startedAt = useStudio((state) => state.recordingStartedAt);
  const savedRecording = useStudio((state) => state.savedRecording);
  const [place, setPlace] = useState<Place>({ folder: '' });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a recording may be in another folder than the chosen one.
  useEffect(() => {
    // Read at once and then at each interval, as free space changes while a file grows. A new
    // `startedAt` clears the old timer and reads again without waiting up to ten seconds.
    const read = () => void readPlace().then(setPlace);
    read();
    const timer = setInterval(read, READ_EVERY_MS);
    return () => clearInterval(timer);
  }, [startedAt]);
  const { showNoticeModal } = useNotices().actions;
  // Closing the folder dialog changes nothing and shows nothing; only a real failure gets a
  // notice.
  const changeFolder = async () => {
    const answer = await window.varnelo?.recording?.chooseFolder?.();
    if (!answer?.ok) {
      if (answer && !answer.canceled) showNoticeModal({ title: 'Recording folder not changed', text: answer.message });
      return;
    }
    // Reads the place back instead of trusting the answer. If the host still reports the old
    // folder, the page keeps showing that one, and the notice names the newly chosen folder.
    const now = await readPlace();
    setPlace(now);
    if (now.folder !== answer.folder) showNoticeModal(nextFileNotice(answer.folder));
  };
  // Passed to the page only when `savedRecording` is not empty, so there is a path to show.
  const showFile = async () => {
    const answer = await window.varnelo?.recording?.reveal?.({ filePath: savedRecording });
    if (answer && !answer.ok) showNoticeModal({ title: 'Unable to open recording folder', text: answer.message });
  };
  return (
    <RecordingPage
      folder={place.folder}
      space={place.space}
      quality={recordedQuality(useStudio((state) => state.quality))}
      recordLocally={useStudio((state) => state.recordLocally)}
      isRecording={isRecording}
      isStarting={useStudio((state) => state.isRecordingLocal && state.recordingStartedAt === null)}
      isSaving={useStudio((state) => state.recordingsToSave > 0)}
      recordingBytes={useStudio((state) => state.recordingBytes)}
      onShowFile={savedRecording ? showFile : undefined}
      onChangeFolder={changeFolder}
      onRecordLocally={setRecordLocally}
      onToggle={isRecording ? toggleLocalRecording : startLocalRecording}
    />
  );
};

/**
 * Without a list from the host this gives the same shape with `ok: false`, so the page shows the
 * message in place of "No replay clips have been saved yet."
 */
const readClips = async (): Promise<ClipList> =>
  (await window.varnelo?.clips?.list?.()) ?? {
    ok: false,
    clips: [],
    message: 'This Studio cannot list clips.',
  };

/**
 * Reduces three flags to the one `buffer` state of the page, and chooses the action of the main
 * button by `isAvailable`, so that it matches the label.
 */
export const Clips = () => {
  const { startReplayBuffer, saveReplayClip } = useRecording().actions;
  const isAvailable = useStudio((state) => state.replayAvailable);
  const isRunning = useStudio((state) => state.isReplayRunning);
  const isVero = useStudio((state) => state.isVero);
  const [seconds, setSeconds] = useState(() => readReplaySeconds(localStorage));
  const [list, setList] = useState<ClipList>({ ok: true, clips: [] });
  // Runs once, when the page opens. Later changes to the list come from `create`.
  useEffect(() => void readClips().then(setList), []);
  const reveal = window.varnelo?.clips?.reveal;

  // The list is read again only after the save has settled; read earlier, it would lack the new
  // clip.
  const create = async () => {
    await saveReplayClip();
    setList(await readClips());
  };
  // Shows what reading the storage returns, not the number pressed, so the page and the next clip
  // go by the same stored length.
  const chooseLength = (chosen: number) => {
    writeReplaySeconds(localStorage, chosen);
    setSeconds(readReplaySeconds(localStorage));
  };
  // Running comes first, then whether there is something to save. After a broadcast the buffer
  // rests with media held: `stopped`. If it gave up on air, nothing is held and `isVero` is true:
  // `failed`. Off air with nothing held it is `empty`.
  const running = isAvailable ? 'available' : 'preparing';
  const missing = isVero ? 'failed' : 'empty';
  const resting = isAvailable ? 'stopped' : missing;

  return (
    <ClipsPage
      buffer={isRunning ? running : resting}
      seconds={seconds}
      clips={list.clips}
      emptyText={list.ok ? 'No replay clips have been saved yet.' : list.message || 'Clip library is unavailable.'}
      onPress={isAvailable ? create : startReplayBuffer}
      onStart={startReplayBuffer}
      onSeconds={chooseLength}
      onReveal={reveal && (({ filePath }) => reveal({ filePath }))}
    />
  );
};
