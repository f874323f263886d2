/** A kernel in AssemblyScript, compiled when the pages are built. The AssemblyScript compiler checks its types. */
declare module '*.assembly.ts?wasm' {
  const compiled: Uint8Array<ArrayBuffer>;
  export default compiled;
}
