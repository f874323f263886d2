import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Computer } from './studio';

/** Replaces NVENC with x264, on pictures so small that even a busy computer passes the tests. */
const SCRIPT = `#!/bin/bash
given=()
is_nvenc=$([[ " $* " == *' h264_nvenc '* ]] && echo yes)
while (($#)); do
  case $1 in
    h264_nvenc) given+=(libx264 -preset ultrafast) ;;
    -preset | -tune | -rc) if [[ $is_nvenc ]]; then shift; else given+=("$1"); fi ;;
    *) given+=("\${1/1920x1080/320x180}") ;;
  esac
  shift
done
exec /usr/bin/ffmpeg "\${given[@]}"
`;

/** The environment of a Studio whose computer has a graphics card by NVIDIA. */
export const withGraphicsCard = ({ home }: Computer) => {
  const script = join(home, 'ffmpeg');
  writeFileSync(script, SCRIPT, { mode: 0o755 });
  return { VARNELO_FFMPEG_PATH: script, VARNELO_FFPROBE_PATH: '/usr/bin/ffprobe' };
};
