/**
 * Runs before everything else, also on systems and with versions of Node.js that cannot run the Studio. Old versions
 * must understand it: it is CommonJS, and uses no new syntax.
 */

const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);

/** @param {string} complaint */
const end = (complaint) => {
  console.error(complaint);
  process.exit(1);
};

if (process.platform !== 'linux') end('Studio runs on Linux only.');
if (!(major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)))
  end(
    `Studio needs Node.js 20.19, or 22.12 or newer. This is ${process.versions.node}. Install a newer one from https://nodejs.org.`,
  );
