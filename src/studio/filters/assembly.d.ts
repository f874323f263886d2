/** A kernel in AssemblyScript, compiled while the pages are built. Its source is typed by the compiler of that language. */
declare module '*.assembly.ts?wasm' {
  const compiled: Uint8Array<ArrayBuffer>;
  export default compiled;
}
