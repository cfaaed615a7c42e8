import { createEmptySong } from "@quavrelle/model";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { windowStore } from "../app/index.ts";
import { flushAutosave, scoreStore } from "../editing/index.ts";
import { CrashScreen } from "./crash-screen.tsx";

/** Shows the crash screen in place of whatever below it can't be drawn. */
export class AppErrorBoundary extends Component<{ children: ReactNode }, { error: Error | null }> {
  override state = { error: null };

  static getDerivedStateFromError(thrown: unknown) {
    return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) };
  }

  override componentDidCatch(thrown: unknown, { componentStack }: ErrorInfo): void {
    console.error("[app] render failed:", thrown, componentStack);
    // The song in memory is sound: only its drawing failed.
    void flushAutosave();
  }

  /** Starts again with a clean window. The unsaved work is offered there; what no disk holds stays open behind it. */
  #recover = async () => {
    if (await flushAutosave()) scoreStore.replaceDocument(createEmptySong({ title: "" }));
    windowStore.reset();
    this.setState({ error: null });
  };

  override render(): ReactNode {
    const { error } = this.state;
    return error ? <CrashScreen error={error} onRecover={this.#recover} /> : this.props.children;
  }
}
