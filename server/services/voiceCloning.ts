/** What an outside service must do to clone voices. */
export interface VoiceCloningService {
  /** Trains the voice `speakerid` on a sound file in which `text` is spoken. Throws a Refusal with the reason if it fails. */
  train(speakerid: string, sample: Uint8Array, text: string): Promise<void>
}

/** Cloning has no open protocol, so no adapter comes with the server. Without a service, trainings are refused. */
export const voiceCloning: { service?: VoiceCloningService } = {}
