import type { PageStore } from "./page-store.ts";

/** A place or field in an edit summary: a message key, or the raw name where there is none. */
export interface DiffLabel {
  readonly key: string | null;
  readonly fallback: string;
  /** Counts from 1. */
  readonly index?: number;
}

export type DiffValue =
  | { readonly kind: "none" }
  | { readonly kind: "empty" }
  | { readonly kind: "boolean"; readonly value: boolean }
  | { readonly kind: "text"; readonly value: string };

export interface EditDiffEntry {
  readonly path: string;
  readonly location: readonly DiffLabel[];
  readonly field: DiffLabel;
  readonly before: DiffValue;
  readonly after: DiffValue;
}

/** What an edit would change, in at most 40 entries. */
export interface EditDiff {
  readonly entries: readonly EditDiffEntry[];
  readonly truncated: boolean;
  readonly omittedDetail: boolean;
  readonly changed: boolean;
}

/** What an AI client asks to do. */
export interface ApprovalInfo {
  readonly requestId: number;
  readonly tool: string;
  readonly title: string;
  readonly summary: string;
  readonly diff: EditDiff | null;
}

export interface ApprovalRequest extends ApprovalInfo {
  readonly id: number;
  /** Milliseconds of the wall clock. */
  readonly expiresAt: number;
}

export type ApprovalOutcome = "approved" | "rejected" | "timeout";

export interface ApprovalActions {
  /** Shows the request and settles with the answer. A request that still waits is rejected first. */
  request(info: ApprovalInfo, budgetMs?: number): Promise<ApprovalOutcome>;
  /** Counts as a timeout when it comes too late. Answers to a request that no longer waits are ignored. */
  approve(id: number): void;
  reject(id: number): void;
  expire(id: number): void;
  /** The client withdrew the request. */
  cancel(requestId: number): void;
}

/** The one request of an AI client that waits for the user's answer. */
export type ApprovalStore = PageStore<{ readonly pending: ApprovalRequest | null }, ApprovalActions>;
