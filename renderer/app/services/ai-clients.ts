import { startMcpBridge } from "../../ai-clients/index.ts";
import { addRecentFile, audioRenderRequest, showDocument } from "../documents/index.ts";
import { windowStore } from "../window-store.ts";

/** Answers AI clients, who may come while the start screen is still shown. */
export const answerAiClients = (): (() => void) =>
  startMcpBridge({
    showEditor: () => windowStore.setState({ isStartScreen: false }),
    showDocument,
    addRecentFile,
    audioRenderRequest,
  });
