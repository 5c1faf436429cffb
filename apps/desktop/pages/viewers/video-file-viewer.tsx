/*
 * Shows a local video in a preview overlay, read in full as a data URL, not streamed. While the
 * overlay is open, the hook first compares the file's size with a limit, then loads the file and
 * publishes one state, which the body turns into a loading line, a notice, an error or the player.
 * Files over the limit and files that cannot be played here both point the user to the default
 * app. Results that arrive after closing or after a change of inputs are dropped.
 */
import { Video } from 'lucide-react';
import { useEffect, useState } from 'react';
import { fileManagerLabel } from '../platform/file-manager-label';
import { fileNameOf } from '../rich-content/code/content-language';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { formatByteSize } from './format-byte-size';
import type { ViewerProps } from './viewer-props';

/**
 * Equals 52,428,800 bytes. The limit itself still loads, because the check asks for strictly more.
 */
const VIDEO_PREVIEW_MAX_BYTES = 50 * 1024 * 1024;

type VideoState =
  | { kind: 'loading' }
  | { kind: 'too-large'; sizeBytes: number }
  | { kind: 'ready'; dataUrl: string }
  | { kind: 'error'; message: string };

interface VideoFileViewerProps extends Omit<ViewerProps, 'error'> {
  filePath: string;
  /**
   * Pass a stable function here and for `getFileSize`: both are effect dependencies, so a new one
   * on each render would restart the load while the viewer is open.
   */
  loadDataUrl: (path: string) => Promise<string>;
  getFileSize?: (path: string) => Promise<number>;
  maxBytes?: number;
}

function useVideo({
  isOpen,
  filePath,
  loadDataUrl,
  getFileSize,
  maxBytes = VIDEO_PREVIEW_MAX_BYTES,
}: VideoFileViewerProps) {
  const [state, setState] = useState<VideoState>({ kind: 'loading' });
  useEffect(() => {
    if (!isOpen) return;
    async function load(): Promise<VideoState> {
      try {
        // Without `getFileSize` the size counts as 0, so a limit of 0 or more holds nothing back.
        const sizeBytes = (await getFileSize?.(filePath)) ?? 0;
        // Decided before `loadDataUrl` is called, so an oversized file is never read. The inner
        // `await` keeps a rejected load inside this `try`.
        return sizeBytes > maxBytes
          ? { kind: 'too-large', sizeBytes }
          : { kind: 'ready', dataUrl: await loadDataUrl(filePath) };
      } catch (error) {
        return { kind: 'error', message: error instanceof Error ? error.message : 'Failed to load video' };
      }
    }
    // Belongs to this run of the effect alone. The cleanup clears it, so a slow load of an earlier
    // path cannot replace the state of the current one.
    let wanted = true;
    // Takes the previous file's video or error off the screen while the next one loads.
    setState({ kind: 'loading' });
    void load().then((loaded) => wanted && setState(loaded));
    return () => {
      wanted = false;
    };
  }, [isOpen, filePath, loadDataUrl, getFileSize, maxBytes]);
  return state;
}

/**
 * The flag only goes one way: after a playback error the notice stays until the component is
 * mounted anew.
 */
function VideoPlayer({ dataUrl }: { dataUrl: string }) {
  const [isUnplayable, setUnplayable] = useState(false);
  if (isUnplayable)
    return (
      <p role="alert" className="max-w-md p-6 text-center text-white/70">
        Could not play this video here. Use <strong>Open</strong> in the header to try your default video app.
      </p>
    );
  return (
    // biome-ignore lint/a11y/useMediaCaption: the user's own file comes with no caption track
    <video
      src={dataUrl}
      controls
      autoPlay
      className="max-h-[80vh] max-w-full"
      onError={() => setUnplayable(true)}
    />
  );
}

function VideoBody({ state }: { state: VideoState }) {
  switch (state.kind) {
    case 'loading':
      return <p className="text-white/70">Loading…</p>;
    case 'error':
      return <p className="p-6 text-destructive">{state.message}</p>;
    case 'too-large':
      return (
        <div className="max-w-md p-6 text-center text-white/70">
          <h2 className="mb-1 font-medium text-base text-white">Too large to preview inline</h2>
          This video is {formatByteSize(state.sizeBytes)}. Use <strong>Open</strong> in the header to play it
          in your default video app, or <strong>{fileManagerLabel('Reveal in Finder')}</strong> to locate the
          file.
        </div>
      );
    case 'ready':
      return <VideoPlayer dataUrl={state.dataUrl} />;
  }
}

export function VideoFileViewer(props: VideoFileViewerProps) {
  const { isOpen, onClose, filePath } = props;
  const state = useVideo(props);
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={{ icon: Video, label: 'Video', variant: 'purple' }}
      filePath={filePath}
      title={fileNameOf(filePath)}
    >
      <div className="mx-6 flex min-h-80 items-center justify-center overflow-hidden rounded-xl bg-black">
        <VideoBody state={state} />
      </div>
    </PreviewOverlay>
  );
}
