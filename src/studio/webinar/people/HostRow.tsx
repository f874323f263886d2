import { Camera, CameraOff, Mic, MicOff } from 'lucide-react';
import { Chip, IconButton, Row, RowKeys } from '../../../ui';
import { displayNameOf } from '../../account';
import { useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { MICROPHONE_CHANNEL, useSound } from '../../sound';
import { PersonFace } from './PersonFace';

/** The operator, who is always in the room. */
export const HostRow = () => {
  const name = useStudio((state) => displayNameOf(state.user)) || 'You';
  const pictureUrl = useStudio((state) => state.user?.pictureURL) ?? null;
  const isMicOn = useStudio(({ channels }) => channels[MICROPHONE_CHANNEL]?.muted === false);
  const camera = useStudio(({ cameraSources }) => cameraSources[0]);
  const isCameraOn = camera !== undefined && camera.visible !== false;
  const { updateChannel } = useSound().actions;
  const { toggleCamera } = useCanvas().actions;
  return (
    <Row className="person" picture={<PersonFace name={name} pictureUrl={pictureUrl} />} name={name} more="You">
      <Chip>HOST</Chip>
      <RowKeys>
        <IconButton
          icon={isMicOn ? Mic : MicOff}
          isOn={isMicOn}
          label={isMicOn ? 'Mute your microphone' : 'Unmute your microphone'}
          onClick={() => updateChannel(MICROPHONE_CHANNEL, { muted: isMicOn })}
        />
        {camera && (
          <IconButton
            icon={isCameraOn ? Camera : CameraOff}
            isOn={isCameraOn}
            label={isCameraOn ? 'Turn off your camera' : 'Turn on your camera'}
            onClick={() => toggleCamera(camera.id)}
          />
        )}
      </RowKeys>
    </Row>
  );
};
