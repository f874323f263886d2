/** The fader position for 0 dB. */
export const UNITY_FADER = 75;
