/*
 * Connects a running DAW to the mixer, either as a new channel or to the existing one given in
 * `channel`. The list of DAWs comes from a shared store, which is refreshed while the dialog is
 * open. The dialog remembers only the id of the wanted DAW and looks it up among the free ones at
 * each render, so the choice follows the list. It closes only once connecting has succeeded.
 */
import './dialog.css';
import { Piano, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DawInstance } from '../../../../bridge/devices/dawAudio';
import { useStore } from '../../../store';
import { Button, PickList, SourceDialogShell } from '../../../ui';
import { useStudio } from '../../runtime';
import { useSound } from '../createSound';
import { formatKilohertz, instancesTaken } from '../inputs/dawMatching';

const LOOKS_EVERY_MS = 1500;
/** Long enough for the operator to see that the click had an effect. */
const REFRESHING_MS = 650;

/**
 * Empty parts drop out: with no track name and a rate of 0, a stopped DAW reads "not playing yet",
 * and one that is not stopped reads "Stereo".
 */
const detailOf = ({ trackName, sampleRate, state }: DawInstance): string => {
  const rate = sampleRate > 0 && formatKilohertz(sampleRate);
  return [trackName, rate, state === 'stopped' && 'not playing yet'].filter(Boolean).join(' · ') || 'Stereo';
};

const useRefresh = () => {
  const { refreshDawInstances } = useSound().actions;
  const [isRefreshing, setRefreshing] = useState(false);
  // The host sends each new list by itself. This also works if that fails.
  useEffect(() => {
    // The interval first fires after 1.5 seconds, so the first look is made at once.
    void refreshDawInstances();
    const timer = setInterval(refreshDawInstances, LOOKS_EVERY_MS);
    return () => clearInterval(timer);
  }, [refreshDawInstances]);
  const refresh = async () => {
    setRefreshing(true);
    // Waits for the slower of the two: a list that arrives after 100 ms still shows "Refreshing…"
    // for 650 ms, and one that takes 900 ms shows it for 900 ms.
    await Promise.all([refreshDawInstances(), new Promise((shown) => setTimeout(shown, REFRESHING_MS))]);
    setRefreshing(false);
  };
  return { isRefreshing, refresh };
};

type DialogProps = {
  onClose: () => void;
  /** The channel to which the DAW is connected. Without it, the DAW gets a new channel. */
  channel?: string;
  /**
   * The id of the DAW that is picked at first. Later changes to it have no effect, as it is only
   * the initial value of the state.
   */
  suggested?: string | null;
};

export const AddDawAudioDialog = ({ onClose, channel, suggested = null }: DialogProps) => {
  const { addDawAudioSource, attachDawChannel } = useSound().actions;
  // No value means that no list has arrived yet, while an empty list means that no DAW was found.
  // The dialog words the two differently.
  const instances = useStore(useSound().dawInstances, (listed) => listed);
  const taken = instancesTaken(
    useStudio((state) => state.channels),
    channel,
  );
  const { isRefreshing, refresh } = useRefresh();
  const [wanted, setWanted] = useState(suggested);
  const [isConnecting, setConnecting] = useState(false);
  const free = instances?.filter(({ id }) => !taken.has(id)) ?? [];
  // Stays undefined with no free DAW or with several. Setting the state during the render below
  // does not loop, because the next render finds that id in `free` and so has a pick.
  const [only] = free.length === 1 ? free : [];
  // Searching only the free ones means that a suggested DAW that is already taken is not picked.
  // If the picked one disappears, this becomes undefined and the main button is disabled.
  const picked = free.find(({ id }) => id === wanted);
  // The only DAW is picked by itself, and stays picked when another one appears.
  if (!picked && only) setWanted(only.id);

  /** Stays open while the DAW is being connected, which would otherwise appear after the dialog was closed. */
  const close = () => {
    if (!isConnecting) onClose();
  };
  const connect = async () => {
    if (!picked) return;
    setConnecting(true);
    const isDone = await (channel === undefined ? addDawAudioSource(picked) : attachDawChannel(channel, picked));
    // Unlocks the dialog also when connecting did not succeed, so the operator can try again or
    // cancel.
    setConnecting(false);
    if (isDone) onClose();
  };

  return (
    <SourceDialogShell
      title={channel === undefined ? 'Add DAW audio' : 'Choose the DAW'}
      description="Your DAW's own output, sample for sample - no loopback, no audio interface in between. Put VarNelo DAW Capture on the master (or the bus you want to stream)."
      bodyClassName="daw-source"
      onClose={close}
      foot={
        <>
          <Button disabled={isConnecting} onClick={close}>
            Cancel
          </Button>
          <Button kind="main" disabled={!picked || isConnecting} onClick={connect}>
            {channel === undefined ? 'Add DAW audio' : 'Connect'}
          </Button>
        </>
      }
    >
      <div className="audio-source__head">
        <h3 className="legend grow">Running now</h3>
        <Button kind="quiet" size="s" icon={RefreshCw} title="Look again" disabled={isRefreshing} onClick={refresh}>
          {isRefreshing ? 'Refreshing…' : 'Refresh'}
        </Button>
      </div>
      {instances?.length ? (
        <PickList
          className="daw-source__list scroll"
          label="Running now"
          picks={instances.map((instance) => ({
            id: instance.id,
            icon: Piano,
            name: instance.hostProcessName.replace(/\.exe$/i, '') || 'DAW',
            more: taken.has(instance.id) ? 'Already added' : detailOf(instance),
            isDisabled: taken.has(instance.id),
          }))}
          picked={picked?.id ?? null}
          onPick={setWanted}
        />
      ) : (
        <p className="daw-source__list note">
          {instances
            ? 'No DAW found. Open your DAW and insert VarNelo DAW Capture on its output - it appears here by itself.'
            : 'Looking for your DAW…'}
        </p>
      )}
      <p className="note">
        A DAW that you add here is left out of computer sound and shared windows, so nobody hears it twice. A plug-in on
        one track brings that track only.
      </p>
    </SourceDialogShell>
  );
};
