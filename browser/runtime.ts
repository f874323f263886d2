/** What a browser can do, beside the methods that are present. */
export const webRuntime = {
  kind: 'web',
  capabilities: {
    desktopSourcePicker: false,
    nativeCapture: false,
    nativeFfmpeg: false,
    nativeFilePicker: false,
    localProjects: false,
    localRecording: false,
    snapshotExport: true,
    replayClipExport: true,
    // Windows beside the page need a host that keeps their places.
    programMonitorWindow: false,
    programMonitorDisplayChoice: false,
    sessionLogHistory: false,
    appUpdates: false,
    performanceProfiler: false,
    imageImport: true,
    watermarkEditing: true,
    socialSignIn: true,
    platformAccountConnection: true,
    remoteContributionInvites: true,
    remoteContributionJoin: true,
    thirdPartyRtmpIngest: false,
    veroChatPosting: true,
  },
} as const;
