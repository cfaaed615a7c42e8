/** The part of an analyser node that listening to an instrument needs. */
interface SignalAnalyser {
  fftSize: number;
  smoothingTimeConstant: number;
  getFloatTimeDomainData(buffer: Float32Array<ArrayBuffer>): void;
  connect(target: unknown): void;
  disconnect(): void;
}

interface SignalFilter {
  type: string;
  readonly frequency: { value: number };
  readonly Q: { value: number };
  connect(target: unknown): void;
  disconnect(): void;
}

/** Where the sound to analyse comes from: an audio context and a node of it, or their likenesses. */
export interface AnalysisInput {
  readonly context: {
    readonly sampleRate: number;
    readonly currentTime: number;
    createAnalyser(): SignalAnalyser;
    createBiquadFilter(): SignalFilter;
  };
  readonly node: { connect(target: unknown): void; disconnect(target?: unknown): void };
  readonly isVirtual: boolean;
}
