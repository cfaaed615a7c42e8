export {
  type RecoveryNotice,
  type TelemetryNotice,
  WelcomeScreen,
  type WelcomeScreenProps,
} from "./welcome-screen.tsx";
