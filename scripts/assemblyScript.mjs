import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';

const QUERY = '?wasm';
const OPTIONS = ['--optimizeLevel', '3', '--enable', 'simd', '--runtime', 'stub', '--importMemory', '--noAssert'];

/** @param {string} name @param {string} source @returns {Promise<string>} */
const compile = async (name, source) => {
  const { main } = await import('assemblyscript/asc');
  /** @type {Uint8Array | undefined} */
  let binary;
  const { error, stderr } = await main([name, '--outFile', 'kernel.wasm', ...OPTIONS], {
    readFile: (wanted) => (wanted === name ? source : null),
    writeFile: (_name, content) => {
      binary = /** @type {Uint8Array} */ (content);
    },
    listFiles: () => [],
  });
  if (error || !binary) throw new Error(`${name} could not be compiled.\n${stderr}`);
  const text = Buffer.from(binary).toString('base64');
  return `export default Uint8Array.from(atob('${text}'), (letter) => letter.charCodeAt(0));`;
};

/** Each worker is a separate bundle, and many of them use the same kernel.
 * @type {Map<string, Promise<string>>} */
const compiled = new Map();

/** Compiles kernels in AssemblyScript, for the pages and for the tests beside their code.
 * @returns {import('vite').Plugin} */
export const assemblyScript = () => ({
  name: 'assemblyscript',
  async load(id) {
    if (!id.endsWith(`.assembly.ts${QUERY}`)) return undefined;
    const file = id.slice(0, -QUERY.length);
    this.addWatchFile(file);
    const source = await readFile(file, 'utf8');
    const module = compiled.get(source) ?? compile(basename(file), source);
    compiled.set(source, module);
    return module;
  },
});
