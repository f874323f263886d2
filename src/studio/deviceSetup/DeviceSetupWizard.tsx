/*
 * Shows a dialog in which the operator picks a camera, microphone and speakers and tries them out.
 * On opening it first asks for access to the devices, then starts the camera preview and loads the
 * device lists. The choices live in the studio state and are changed through the capture and sound
 * actions; the component itself only keeps progress flags and the checkbox. Helpers turn the raw
 * device lists into options, including entries for a missing microphone or a camera without a
 * name.
 */
import './deviceSetup.css';
import { RefreshCw, Video, VideoOff, Volume2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, Checkbox, Chip, Dialog, EmptyState, Meter, PickList, Select } from '../../ui';
import {
  type DeviceEntry,
  isVirtualCameraLabel,
  LivePicture,
  type PreviewOutcome,
  useCameraPreview,
  useCapture,
} from '../capture';
import { type StudioState, useStudio } from '../runtime';
import { useSound, useSpeechNote } from '../sound';
import { askForDevices } from './askForDevices';
import { cleanDeviceLabel } from './deviceLabel';
import { playOutputTestTone } from './testTone';
import { MICROPHONE_UNAVAILABLE, useMicrophoneLevel } from './useMicrophoneLevel';

/**
 * These are only wishes: a camera that cannot deliver this size still opens, with another one.
 * That is why the caption shows the size read from the track.
 */
const PREVIEW_SIZE = { width: { ideal: 1280 }, height: { ideal: 720 } };
/**
 * How long the test button stays disabled once `playOutputTestTone` has resolved.
 */
const TONE_LASTS_MS = 800;

/**
 * Shown when the monitoring state has no message of its own. The `Record` type demands a text for
 * every phase, so a new phase does not compile without one.
 */
const MONITORING_HINTS: Record<StudioState['outputMonitoring']['phase'], string> = {
  off: 'You do not hear your guests.',
  starting: 'Switching output…',
  active: 'Monitoring active',
  unsupported: 'Output selection is not supported here',
  error: 'Monitoring error',
};

/**
 * Keeps the order and number of the devices, which the camera list relies on when it looks up the
 * original label by index. The numbered name handed over starts at 1, so the first camera gets
 * "Camera 1".
 */
const named = (devices: readonly DeviceEntry[], kind: string) =>
  devices.map(({ deviceId, label }, index) => ({
    value: deviceId,
    label: cleanDeviceLabel(label, `${kind} ${index + 1}`),
  }));

/** The system's default output comes first in the list. */
const withDefaultNamed = (speakers: ReturnType<typeof named>) =>
  speakers.map(({ value, label }, index) => ({ value, label: index === 0 ? `${label} (default)` : label }));

/** If the selected microphone is not listed, the list would show the first one as selected. */
const withSelected = (microphones: ReturnType<typeof named>, selectedId: string) => {
  // Keeps the selected id as the value even here, so the select still has an option that matches
  // it.
  if (microphones.length === 0) return [{ value: selectedId, label: 'No microphones found' }];
  if (microphones.some(({ value }) => value === selectedId)) return microphones;
  // The extra entry carries the selected id, so the list shows that the choice is not available.
  // With "c" selected and "a" and "b" listed, the options are "c" as not connected, "a" and "b".
  return [
    { value: selectedId, label: selectedId ? 'Microphone not connected' : 'No microphone selected' },
    ...microphones,
  ];
};

/**
 * Describes what the camera really delivers: 1280 by 720 at 29.97 gives " · 1280×720 · 30 fps".
 * Without a track or a size the result is empty, and without a frame rate only that part is
 * missing.
 */
const formatOf = (stream: MediaStream): string => {
  const { width, height, frameRate } = stream.getVideoTracks()[0]?.getSettings() ?? {};
  if (!width || !height) return '';
  return ` · ${width}×${height}${frameRate ? ` · ${Math.round(frameRate)} fps` : ''}`;
};

/**
 * `name` is undefined if no camera is selected, and empty if the selected one is not in the list.
 */
type CameraStageProps = { preview: PreviewOutcome; name: string | undefined; hasCameras: boolean };

/**
 * The order of the checks matters: a picture comes first, then a failure, then the missing choice.
 * What is left is a selected camera that has neither opened nor failed yet.
 */
const CameraStage = ({ preview, name, hasCameras }: CameraStageProps) => {
  const { stream, failure } = preview;
  if (stream)
    return (
      <>
        <LivePicture stream={stream} label={name ?? ''} />
        <Chip>Preview</Chip>
        <p className="cut">{`${name ?? 'No camera selected'}${formatOf(stream)}`}</p>
      </>
    );
  if (failure)
    return (
      <EmptyState
        isAlert
        icon={VideoOff}
        title="This camera cannot be opened."
        text="Close any other app using it, or choose another camera."
      />
    );
  // Compares with undefined rather than testing for an empty text, so a selected but unlisted
  // camera goes on to the opening notice.
  if (name === undefined)
    return <EmptyState icon={Video} title={hasCameras ? 'Choose a camera to see it here' : 'No cameras found'} />;
  return (
    <p role="status">
      <span className="spinner" /> Opening camera…
    </p>
  );
};

/** Lets the operator choose and test the devices. Each choice applies at once; the checkbox decides if it is remembered. */
export const DeviceSetupWizard = () => {
  const capture = useCapture().actions;
  const sound = useSound().actions;
  // Taken out by itself because the effect below depends on it, and not on the other actions.
  const { refreshDevices } = capture;
  const listedCameras = useStudio((state) => state.cameras);
  // The unprocessed list is kept as well, since the check for virtual cameras needs the original
  // labels.
  const cameras = named(listedCameras, 'Camera');
  const microphones = named(
    useStudio((state) => state.microphones),
    'Microphone',
  );
  const speakers = named(
    useStudio((state) => state.speakers),
    'Speakers',
  );
  const cameraId = useStudio((state) => state.selectedCameraId);
  const microphoneId = useStudio((state) => state.selectedMicrophoneId);
  /** With monitoring off, films play here, too. */
  const outputId = useStudio((state) => state.selectedSpeakerId);
  const isMonitoring = useStudio((state) => state.monitoringEnabled);
  const speechNote = useSpeechNote();
  const monitoring = useStudio((state) => state.outputMonitoring);
  // Holds the preview back until the request for access is settled.
  const [isAsked, setAsked] = useState(false);
  // Until the first list has been loaded, a missing microphone is not reported as unavailable.
  const [isListed, setListed] = useState(false);
  const [isRefreshing, setRefreshing] = useState(false);
  // Counts the finished refreshes. The microphone hook gets it as an argument, so it can notice a
  // refresh even though the selected id is the same.
  const [refreshes, setRefreshes] = useState(0);
  const [isPlaying, setPlaying] = useState(false);
  const [isRefused, setRefused] = useState(false);
  // Starts checked, and is only passed on with "Enter Studio"; closing the dialog does not use it.
  const [isRemembered, setRemembered] = useState(true);
  // Wait until `askForDevices` has closed the camera: the preview would otherwise share its default size.
  const camera = useCameraPreview(isAsked && cameraId ? cameraId : undefined, PREVIEW_SIZE);
  const microphone = useMicrophoneLevel(microphoneId, refreshes);

  useEffect(() => {
    // Turns false on unmounting, so that an answer arriving after the dialog has closed neither
    // starts the preview nor loads the lists.
    let isOpen = true;
    void askForDevices(navigator.mediaDevices).then(() => {
      if (!isOpen) return;
      setAsked(true);
      // The lists are loaded after the request for access because browsers can withhold device
      // labels until access is granted.
      void refreshDevices().then(() => setListed(true));
    });
    return () => {
      isOpen = false;
    };
  }, [refreshDevices]);

  // Reopens the camera at once, but raises the counter only after the new list is there, so the
  // microphone is tried again with current devices.
  const refresh = async () => {
    setRefreshing(true);
    camera.retry();
    await refreshDevices();
    setRefreshes((count) => count + 1);
    setRefreshing(false);
  };
  const test = async () => {
    setPlaying(true);
    // Removes the notice of an earlier failure before the new attempt.
    setRefused(false);
    try {
      // Plays on the selected output even if monitoring is off. A rejection means that this output
      // could not be used, and the hint under the list says so.
      await playOutputTestTone(outputId);
      // The last argument is handed to `setPlaying`, so the button is free again after 800 ms.
      setTimeout(setPlaying, TONE_LASTS_MS, false);
    } catch {
      setPlaying(false);
      setRefused(true);
    }
  };
  // Keeps three cases apart: undefined for no selection, the label for a listed camera, and an
  // empty text for a selected id that is not listed.
  const cameraName = cameraId ? (cameras.find(({ value }) => value === cameraId)?.label ?? '') : undefined;

  // With monitoring off, the speaker list shows its first entry with the empty value, although
  // `outputId` may still hold an output for the test tone. Choosing that entry passes an empty id
  // to the sound action.
  return (
    <Dialog
      title="Device setup"
      note="Check how you look and sound before entering Studio."
      className="device-setup"
      bodyClassName="device-setup__body"
      onClose={() => capture.setDeviceSetupOpen(false)}
      foot={
        <>
          <div className="grow">
            <Checkbox
              label="Remember device choices on this computer"
              isChecked={isRemembered}
              onChange={setRemembered}
            />
          </div>
          <Button kind="main" data-first-focus onClick={() => capture.completeFirstRunSetup(isRemembered)}>
            Enter Studio
          </Button>
        </>
      }
    >
      <section className="device-setup__stage" aria-label="How you look and sound">
        <div className="device-setup__picture">
          <CameraStage preview={camera.preview} name={cameraName} hasCameras={cameras.length > 0} />
        </div>
        <Meter isLying label="Microphone level" read={microphone.read} />
        <p className="note" role="status">
          {isListed && !microphoneId ? MICROPHONE_UNAVAILABLE : microphone.text}
        </p>
      </section>
      <section className="device-setup__choices" aria-label="Devices">
        <div className="device-setup__head">
          <h3 className="grow">Camera</h3>
          <Button kind="quiet" size="s" icon={RefreshCw} isBusy={isRefreshing} onClick={refresh}>
            Refresh devices
          </Button>
        </div>
        {cameras.length > 0 ? (
          <PickList
            className="device-setup__cameras scroll"
            label="Camera"
            picked={cameraId}
            onPick={capture.setSelectedCameraId}
            picks={cameras.map(({ value, label }, index) => ({
              id: value,
              icon: Video,
              name: label,
              more: isVirtualCameraLabel(listedCameras[index]?.label ?? '') && 'Virtual',
            }))}
          />
        ) : (
          <span className="device-setup__cameras" />
        )}
        <Select
          label="Microphone"
          hint={microphoneId && speechNote}
          options={withSelected(microphones, microphoneId)}
          value={microphoneId}
          onChange={sound.setSelectedMicrophoneId}
        />
        <div className="device-setup__speakers">
          <Select
            label="Speakers"
            hint={
              isRefused
                ? 'This output cannot be used now. Choose another one.'
                : monitoring.message || MONITORING_HINTS[monitoring.phase]
            }
            options={[{ value: '', label: 'Monitoring off' }, ...withDefaultNamed(speakers)]}
            value={isMonitoring ? outputId : ''}
            onChange={(id) => {
              // The notice was about the previous output, so it must not stay beside the new
              // choice.
              setRefused(false);
              sound.setSelectedSpeakerId(id);
            }}
          />
          <Button icon={Volume2} disabled={isPlaying} onClick={test}>
            {isPlaying ? 'Playing' : 'Test'}
          </Button>
        </div>
      </section>
    </Dialog>
  );
};

/** Shows the device setup at the first start, and when the operator opens it in the settings. */
export const DeviceSetupHost = () => useStudio((state) => state.deviceSetupOpen) && <DeviceSetupWizard />;
