import { Camera, CameraOff, Mic, MicOff } from 'lucide-react';
import { IconButton, MenuButton, Row, RowKeys } from '../../../ui';
import { displayNameOf } from '../../account';
import { useStudio } from '../../runtime';
import { HOST } from '../stage/choices';
import { PersonFace } from './PersonFace';
import { StageMark } from './StageMark';
import { useHost } from './useHost';
import { useStageEntries } from './useStageEntries';

/** The operator, who is always in the room. */
export const HostRow = () => {
  const name = useStudio((state) => displayNameOf(state.user)) || 'You';
  const pictureUrl = useStudio((state) => state.user?.pictureURL) ?? null;
  const { isMicOn, isCameraOn, micLabel, cameraLabel, toggleMic, toggleCamera } = useHost();
  const { spotlight } = useStageEntries(HOST);
  return (
    <Row className="person" picture={<PersonFace name={name} pictureUrl={pictureUrl} />} name={name} more="You">
      <StageMark id={HOST} part="host" />
      <RowKeys>
        <IconButton icon={isMicOn ? Mic : MicOff} isOn={isMicOn} label={micLabel} onClick={toggleMic} />
        <IconButton
          icon={isCameraOn ? Camera : CameraOff}
          isOn={isCameraOn}
          label={cameraLabel}
          onClick={toggleCamera}
        />
        <MenuButton label={`Manage ${name}`} entries={[spotlight]} />
      </RowKeys>
    </Row>
  );
};
