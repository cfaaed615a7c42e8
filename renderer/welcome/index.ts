export type { RecoveryNotice, TelemetryNotice } from "./notices.tsx";
export { WelcomeScreen, type WelcomeScreenProps } from "./welcome-screen.tsx";
