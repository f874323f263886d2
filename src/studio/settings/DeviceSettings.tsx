/*
 * Lists the camera, microphone, speakers and screen capture, each with its state and a way to
 * change it. DeviceRow draws the first three from a device list and a selected id, and works out a
 * plain ready state unless the caller gives one. MicrophoneRow prepares that input for the case
 * where the chosen microphone is away and another one is in use. Changes go straight to the
 * capture and sound actions; the rows keep no state of their own.
 */
import { Camera, Mic, MonitorUp, Volume2 } from 'lucide-react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { Button, Chip, Icon, type IconDrawing, Select, Setting } from '../../ui';
import { type DeviceEntry, useCapture, wantedMicrophone } from '../capture';
import { useSettingsDialog, useStudio } from '../runtime';
import { useSound, useSpeechNote } from '../sound';
import { useMonitoring } from './useMonitoring';

type DeviceRowProps = {
  icon: IconDrawing;
  kind: string;
  /** The name of the first entry, which selects no device. */
  none: string;
  /**
   * Must contain the entry for selectedId, or the row shows nothing as selected.
   */
  devices: readonly DeviceEntry[];
  selectedId: string;
  /**
   * Replaces the derived state when the caller knows more than whether the device is in the list.
   */
  state?: { text: string; isOk: boolean; isError: boolean };
  /**
   * Shown only while a device is selected.
   */
  note?: string;
  onChange: (deviceId: string) => void;
};

const DeviceRow = ({ icon, kind, none, devices, selectedId, note, onChange, ...given }: DeviceRowProps) => {
  // An id that is not in the list counts as no selection: the row shows the text of none, the
  // state "Not selected" and the empty option, even though selectedId is not empty.
  const selected = devices.find(({ deviceId }) => deviceId === selectedId);
  const state = given.state ?? { text: selected ? 'Ready' : 'Not selected', isOk: Boolean(selected), isError: false };
  return (
    <div className="setting setting--device">
      <Icon of={icon} size="l" />
      <div>
        <p className="note">{kind}</p>
        <p className="cut">{selected?.label ?? none}</p>
        {note && selected && <p className="note">{note}</p>}
      </div>
      <span role={state.isError ? 'alert' : 'status'}>
        <Chip isLit={state.isOk} tally={state.isError ? 'alert' : undefined}>
          {state.text}
        </Chip>
      </span>
      <Select
        label={`Change ${kind.toLowerCase()}`}
        hideLabel
        options={[{ value: '', label: none }, ...devices.map(({ deviceId, label }) => ({ value: deviceId, label }))]}
        value={selected ? selectedId : ''}
        onChange={onChange}
      />
    </div>
  );
};

/** Shows the microphone that was chosen, also while another one stands in for it. So that one can be chosen, too. */
const MicrophoneRow = () => {
  const microphones = useStudio((state) => state.microphones);
  const chosen = useStudio((state) => state.chosenMicrophone);
  const usedId = useStudio((state) => state.selectedMicrophoneId);
  const wanted = useStudio(wantedMicrophone);
  // With no chosen id there is nothing to look for, so the result of wantedMicrophone is dropped
  // and the row falls back to the microphone in use.
  const found = chosen.deviceId ? wanted : undefined;
  // True only when some microphone is in use and one was chosen, but the chosen one was not found.
  // Example: in use 'b', chosen 'a', nothing found. Then 'a' is added to the list, selectedId
  // becomes 'a', and the row reads "Not connected". If usedId is empty, selectedId is empty too
  // and the row shows no microphone.
  const isAway = usedId !== '' && chosen.deviceId !== '' && !found;
  // Stands in the list for the absent device under its own id, so that DeviceRow can find it and
  // show its name. The fallback text covers a choice that was stored without a label.
  const away = { ...chosen, label: `${chosen.label || 'The chosen microphone'} (not connected)` };
  return (
    <DeviceRow
      icon={Mic}
      kind="Microphone"
      none="No microphone selected"
      devices={isAway ? [...microphones, away] : microphones}
      selectedId={usedId && (found?.deviceId ?? (chosen.deviceId || usedId))}
      state={isAway ? { text: 'Not connected', isOk: false, isError: false } : undefined}
      note={useSpeechNote()}
      onChange={useSound().actions.setSelectedMicrophoneId}
    />
  );
};

export const DeviceSettings = () => {
  const cameras = useStudio((state) => state.cameras);
  const cameraId = useStudio((state) => state.selectedCameraId);
  const monitoring = useMonitoring();
  const capture = useCapture().actions;
  const sound = useSound().actions;
  const { closeSettings } = useSettingsDialog().actions;
  const method = readStudioCapabilities().desktopSourcePicker ? 'Desktop capture' : 'Browser display capture';

  // Closes the settings as well as opening the setup, so the wizard takes the place of this
  // dialog.
  const openWizard = () => {
    closeSettings();
    capture.setDeviceSetupOpen(true);
  };

  return (
    <>
      <DeviceRow
        icon={Camera}
        kind="Camera"
        none="No camera selected"
        devices={cameras}
        selectedId={cameraId}
        onChange={capture.setSelectedCameraId}
      />
      <MicrophoneRow />
      <DeviceRow
        icon={Volume2}
        kind="Speakers"
        none="Monitoring off"
        devices={monitoring.speakers}
        selectedId={monitoring.selectedId}
        state={{ text: monitoring.status, isOk: monitoring.healthy, isError: monitoring.phase === 'error' }}
        onChange={sound.setSelectedSpeakerId}
      />
      <div className="setting setting--device">
        <Icon of={MonitorUp} size="l" />
        <div>
          <p className="note">Screen capture</p>
          <p className="cut">{method}</p>
        </div>
        <Chip isLit>Available</Chip>
        <Button onClick={() => capture.openScreenSourcePicker('screenShare')}>Change</Button>
      </div>
      <Setting name="Open the device setup wizard to preview and test all devices together.">
        <Button kind="main" onClick={openWizard}>
          Open wizard
        </Button>
      </Setting>
    </>
  );
};
