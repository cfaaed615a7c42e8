import { ErrorBanner } from "./error-banner.tsx";
import { Region } from "./region.tsx";
import { ScoreMenu } from "./score-menu.tsx";
import { Toolbar } from "./toolbar.tsx";
import { Workspace } from "./workspace.tsx";

/** What stands in the window while a document is open. */
export const OpenDocument = () => (
  <>
    <Region name="tools">
      <Toolbar />
      <ErrorBanner />
    </Region>
    <Workspace />
    <ScoreMenu />
  </>
);
