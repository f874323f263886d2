import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { hasCoresForTwo } from './cores';

const allowedCores = (): number[] => {
  const [, list = ''] = /Cpus_allowed_list:\s*(\S+)/.exec(readFileSync('/proc/self/status', 'utf8')) ?? [];
  return list.split(',').flatMap((range) => {
    const [first = 0, last = first] = range.split('-').map(Number);
    return Array.from({ length: last - first + 1 }, (_, at) => first + at);
  });
};

/** Where the scenarios of `timed/` run two at a time, each keeps to one half of the cores, with all that it starts. */
if (hasCoresForTwo) {
  const cores = allowedCores();
  const half = cores.length >> 1;
  const own = Number(process.env.VITEST_POOL_ID) % 2 === 0 ? cores.slice(0, half) : cores.slice(half);
  execFileSync('taskset', ['--all-tasks', '--cpu-list', '--pid', own.join(','), String(process.pid)]);
}
