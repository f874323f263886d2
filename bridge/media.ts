import { openCall } from './declaration';

export const media = {
  domain: 'media',
  members: {
    chooseFile: openCall(),
    listLibrary: openCall(),
    fileExists: openCall(),
    relays: openCall(),
    createRemoteCameraSlot: openCall(),
    createObsRtmpRelay: openCall(),
    activateObsRtmpRelay: openCall(),
    revokeRemoteCameraSlot: openCall(),
    rememberFile: openCall('media:remember'),
    forgetFile: openCall('media:forget'),
    getThirdPartyRtmpStatus: openCall('media:third-party-rtmp-status'),
    regenerateObsRtmpRelayKey: openCall('media:regenerate-obs-rtmp-key'),
  },
};
