import { AppLogoMark } from '../ui/app-logo-mark';
import { Button } from '../ui/button';

/** Fills a window that cannot go on. Its one button loads the page anew. */
export function FailureScreen({
  title,
  message,
  action,
}: {
  title: string;
  message: string;
  action: string;
}) {
  return (
    <main
      role="alert"
      className="flex h-full flex-col items-center justify-center gap-2 bg-background p-8 text-center"
    >
      <AppLogoMark className="mb-3 size-8 text-muted-foreground" />
      <h1 className="font-semibold text-lg">{title}</h1>
      <p className="max-w-md select-text text-muted-foreground">{message}</p>
      <Button className="mt-3" onClick={() => location.reload()}>
        {action}
      </Button>
    </main>
  );
}
