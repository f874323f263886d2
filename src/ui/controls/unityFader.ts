/** The place of a fader that changes nothing: 0 dB. */
export const UNITY_FADER = 75;
