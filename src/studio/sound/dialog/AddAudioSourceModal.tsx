/*
 * Lets the operator add the computer's sound, or one audio input, to the mixer. Picking an input
 * only opens a preview: the hook holds the open device in a ref, which the meter reads directly,
 * while a slower tick turns its condition into the status text. "Add to Mixer" stays disabled
 * until that status is "open". Both ways of adding go through `add`, which locks the dialog, stops
 * the preview, waits for the source to start and then closes.
 */
import './dialog.css';
import { Mic, MonitorSpeaker, RefreshCw } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Button, Icon, Meter, PickList, SourceDialogShell, useIsShown, useTicks } from '../../../ui';
import { type DeviceEntry, useCapture } from '../../capture';
import { useStudio } from '../../runtime';
import { COMPUTER_SOUND_CHANNEL, isAudioInputAlreadyAdded } from '../channels';
import { useSound } from '../createSound';
import { useSpeechNote } from '../inputs/useSpeechNote';
import type { InputPreview } from './inputPreviewMeter';

/**
 * How often an open preview is asked whether its device is still there, so the status text can lag
 * by about this long.
 */
const LOOKS_EVERY_MS = 200;

type Status = 'opening' | 'open' | 'disconnected';
const STATE_LINES: Record<Status, string> = {
  opening: 'Opening the input…',
  open: 'Connected. Speak or play something to check the level',
  disconnected: 'Disconnected / muted at the device',
};

/** Opens the picked input to show its level. An input that opens after another was picked is closed again. */
const useInputPreview = () => {
  const sound = useSound();
  const [picked, setPicked] = useState<DeviceEntry | null>(null);
  const [status, setStatus] = useState<Status>('opening');
  const [error, setError] = useState('');
  // A ref and not state, because the meter reads it at its own pace without a new render. It is
  // empty while an input is still opening and after a stop.
  const preview = useRef<InputPreview>(undefined);

  useEffect(() => {
    if (!picked) return;
    // Belongs to this one run of the effect. The cleanup clears it, so a promise that settles
    // later can tell that its input is no longer the picked one.
    let isWanted = true;
    sound.openInputPreview(picked.deviceId).then(
      (opened) => {
        // Stops its own result and leaves the ref alone, which may already hold the preview of the
        // next input.
        if (!isWanted) return opened.stop();
        preview.current = opened;
        setStatus('open');
      },
      ({ message }: Error) => {
        if (!isWanted) return;
        setError(message);
        // Going back to no pick disables "Add to Mixer" and shows the hint again. The error stays
        // visible beside it until the next pick clears it.
        setPicked(null);
      },
    );
    // Runs before the next pick takes effect and when the dialog goes away, so at most one preview
    // stays open.
    return () => {
      isWanted = false;
      preview.current?.stop();
      preview.current = undefined;
    };
  }, [sound, picked]);

  // Works in both directions: an input that is muted and then unmuted goes from "open" to
  // "disconnected" and back. While the ref is empty nothing is set, which keeps "opening" in place
  // until the promise settles.
  useTicks(LOOKS_EVERY_MS, () => {
    if (preview.current) setStatus(preview.current.isDisconnected() ? 'disconnected' : 'open');
  });

  return {
    picked,
    status,
    error,
    // Gives 0 while nothing is open, so the meter can be drawn before the device is ready.
    read: () => ({ level: preview.current?.level() ?? 0, peak: 0 }),
    // Ends the preview but keeps the pick. Emptying the ref means that the effect's cleanup, which
    // comes later, does not stop the same preview twice.
    stop: () => {
      preview.current?.stop();
      preview.current = undefined;
    },
    pick: (device: DeviceEntry) => {
      setError('');
      // The previous input may have left the status at "open", which would enable "Add to Mixer"
      // before the new one has opened.
      setStatus('opening');
      // A copy, so that picking the same input again opens it again.
      setPicked({ ...device, label: device.label || 'Audio input' });
    },
  };
};

const InputLevel = ({ picked, status, error, read }: ReturnType<typeof useInputPreview>) => (
  <section className="audio-source__level" aria-label="Input Level">
    <h3 className="audio-source__head legend">Input Level</h3>
    {picked ? (
      <>
        <div className="audio-source__meter">
          <Meter label={`${picked.label} level`} read={read} />
          <span className="legend" aria-hidden>
            {['0', '−6', '−12', '−20', '−40'].map((mark) => (
              <span key={mark}>{mark}</span>
            ))}
          </span>
        </div>
        <p className="cut">{picked.label}</p>
        <p className="note" role="status">
          {STATE_LINES[status]}
        </p>
      </>
    ) : (
      <p className="note">Select an input on the left to preview its level.</p>
    )}
    {error && (
      <p className="mixer-alert" role="alert">
        {error}
      </p>
    )}
  </section>
);

export const AddAudioSourceModal = ({ onClose }: { onClose: () => void }) => {
  const { refreshDevices } = useCapture().actions;
  const { startSystemAudio, addManualAudioInput } = useSound().actions;
  const microphones = useStudio((state) => state.microphones);
  const microphoneId = useStudio((state) => state.selectedMicrophoneId);
  const channels = useStudio((state) => state.channels);
  const preview = useInputPreview();
  const [isBusy, setBusy] = useState(false);
  const speechNote = useSpeechNote();
  const isShown = useIsShown();
  const { picked, status } = preview;
  const isDesktop = readStudioCapabilities().runtime === 'desktop';
  const computerSound = channels[COMPUTER_SOUND_CHANNEL];
  // In a browser, computer sound that has stopped does not come back by itself, so it can be added again.
  const hasComputerSound = computerSound?.connected === true && (isDesktop || !computerSound.error);

  // `void` drops the promise, since an effect may return only a cleanup function or nothing.
  useEffect(() => void refreshDevices(), [refreshDevices]);

  /** Stays open while the source is being added, which would otherwise appear after the dialog was closed. */
  const close = () => {
    if (!isBusy) onClose();
  };
  // Takes a function instead of a promise so that nothing starts before the preview has been
  // stopped. The busy flag comes first, which disables the buttons and keeps a second click from
  // adding the source twice.
  const add = async (start: () => Promise<void>) => {
    setBusy(true);
    preview.stop();
    await start();
    // Another dialog may be open by now.
    if (isShown()) onClose();
  };

  const inputs = microphones.map(({ deviceId: id, label }) => {
    const isAdded = isAudioInputAlreadyAdded(channels, id, microphoneId);
    const selected = id === picked?.deviceId ? 'Selected' : undefined;
    // "Already added" wins over "Selected" when both apply.
    const more = isAdded ? 'Already added' : selected;
    // An entry without an id is disabled too, because the id is what the preview opens and what
    // the mixer is given.
    return { id, icon: Mic, name: label || 'Audio input', more, isDisabled: isAdded || !id };
  });

  return (
    <SourceDialogShell
      title="Add audio source"
      description="Everything this computer plays, or one audio input. Each becomes a channel in the mixer."
      bodyClassName="audio-source"
      onClose={close}
      foot={
        <>
          <Button disabled={isBusy} onClick={close}>
            Cancel
          </Button>
          <Button
            kind="main"
            disabled={!picked || status !== 'open' || isBusy}
            onClick={() => picked && add(() => addManualAudioInput(picked.deviceId, picked.label))}
          >
            Add to Mixer
          </Button>
        </>
      }
    >
      <button
        type="button"
        className="row pick audio-source__computer"
        disabled={hasComputerSound || isBusy}
        onClick={() => add(startSystemAudio)}
      >
        <Icon of={MonitorSpeaker} />
        <span className="row__text">
          <span className="row__name">Computer sound</span>
          <span className="row__more">
            {isDesktop
              ? 'Everything this computer plays - YouTube, a media player, any app.'
              : 'Pick a tab or the screen and tick "Share audio".'}
          </span>
        </span>
        <span>{hasComputerSound ? 'Added' : 'Add'}</span>
      </button>
      <section className="audio-source__inputs" aria-label="Audio inputs">
        <div className="audio-source__head">
          <h3 className="legend grow">Audio inputs</h3>
          <Button kind="quiet" size="s" icon={RefreshCw} title="Refresh input list" onClick={refreshDevices}>
            Refresh
          </Button>
        </div>
        {inputs.length === 0 ? (
          <Button className="audio-source__scan" isWide onClick={refreshDevices}>
            No audio inputs detected - click to scan / grant access
          </Button>
        ) : (
          <PickList
            className="scroll"
            label="Audio inputs"
            picks={inputs}
            picked={picked?.deviceId ?? null}
            onPick={(id) => {
              // The list hands back only an id. If a refresh has removed that device in the
              // meantime, the click does nothing.
              const device = microphones.find(({ deviceId }) => deviceId === id);
              if (device) preview.pick(device);
            }}
          />
        )}
      </section>
      <InputLevel {...preview} />
      {speechNote && <p className="note audio-source__speech">{picked && speechNote}</p>}
    </SourceDialogShell>
  );
};
