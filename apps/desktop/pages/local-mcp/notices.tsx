/*
 * Provides two boxes for the top of the local connections page: a standing warning that the
 * feature is experimental, and a notice about the callback port of the dev app. The second changes
 * from information to an error when its port is in conflict, and has a button that asks the parent
 * to rotate the port.
 */
import type { DevOAuthCallbackPortsInspection } from '@ostral/core/account/callback-ports';
import { FlaskConical, Info, RefreshCw, TriangleAlert } from 'lucide-react';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { InfoBox } from '../ui/info-box';
import { Mono } from './facts';
import { usePending } from './use-pending';

export function LocalMcpExperimentalNotice() {
  return (
    <InfoBox variant="warning" icon={<FlaskConical />}>
      <p className="font-medium">Experimental feature: may be removed or changed at any time</p>
      <p className="text-xs leading-5">
        Only add local connections you trust. Unsafe or misconfigured servers can expose local data or run
        commands on this device.
      </p>
    </InfoBox>
  );
}

interface PortNoticeProps {
  ports: DevOAuthCallbackPortsInspection;
  /**
   * The promise is handed to track, whose flag disables the button and spins its icon, so a second
   * click cannot start another rotation in the meantime.
   */
  onRotate: () => Promise<void>;
}

/**
 * Needs a ports inspection, so the page renders it only when the config carries one.
 */
export function DevOAuthCallbackPortNotice({ ports, onRotate }: PortNoticeProps) {
  const [rotating, track] = usePending();
  // Tells about the port and not the button, which has its own flag. Only 'conflict' counts as
  // busy; any other status reads as "pinned", and the line with port, address and detail is left
  // out.
  const busy = ports.status === 'conflict';
  return (
    <InfoBox variant={busy ? 'error' : 'default'} icon={busy ? <TriangleAlert /> : <Info />}>
      <div className="flex flex-wrap items-start gap-x-4 gap-y-2">
        <div className="min-w-0 grow basis-64">
          <p className="font-medium">Dev OAuth callback port is {busy ? 'busy' : 'pinned'}</p>
          <p className="text-muted-foreground text-xs leading-5">
            Ostral Dev also listens at <Mono className="select-text">{ports.redirectUrl}</Mono> for Local MCP
            OAuth callbacks. The sign-ins that you start here return through another port, which stays the
            same.
          </p>
          {busy && (
            <p className="text-destructive-text text-xs leading-5">
              Port {ports.callbackPort} is already in use on {ports.address}. {ports.detail}
            </p>
          )}
          <Mono className="block select-text">{ports.configPath}</Mono>
        </div>
        <Button variant="outline" size="xs" disabled={rotating} onClick={() => void track(onRotate())}>
          <RefreshCw className={cn('size-3.5', rotating && 'animate-spin')} />
          Rotate port
        </Button>
      </div>
    </InfoBox>
  );
}
