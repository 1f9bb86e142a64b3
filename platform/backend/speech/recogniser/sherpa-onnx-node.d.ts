// Types of the speech recognition library, which comes without any. Only the parts that are used.
declare module 'sherpa-onnx-node' {
  interface Sound {
    sampleRate: number
    samples: Float32Array
  }

  interface Stream {
    acceptWaveform(sound: Sound): void
  }

  const sherpa: {
    OfflineRecognizer: new (config: {
      featConfig: { sampleRate: number; featureDim: number }
      modelConfig: {
        moonshine?: { encoder: string; mergedDecoder: string }
        transducer?: { encoder: string; decoder: string; joiner: string }
        senseVoice?: { model: string; language: string; useInverseTextNormalization: number }
        tokens: string
        numThreads: number
      }
    }) => {
      createStream(): Stream
      decode(stream: Stream): void
      getResult(stream: Stream): { text: string }
    }
    Vad: new (
      config: {
        sileroVad: {
          model: string
          threshold: number
          minSilenceDuration: number
          minSpeechDuration: number
          maxSpeechDuration: number
          windowSize: number
        }
        sampleRate: number
        numThreads: number
      },
      bufferSeconds: number,
    ) => {
      acceptWaveform(samples: Float32Array): void
      isDetected(): boolean
      isEmpty(): boolean
      pop(): void
      reset(): void
    }
  }
  export default sherpa
}
