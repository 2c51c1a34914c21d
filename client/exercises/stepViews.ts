import type { Component } from 'vue'
import { type StepKind, stepKinds } from '../../records/lessonstep'
import ChoiceStep from './steps/ChoiceStep.vue'
import FillInStep from './steps/FillInStep.vue'
import LearnStep from './steps/LearnStep.vue'
import PreviewStep from './steps/PreviewStep.vue'
import ReadAloudStep from './steps/ReadAloudStep.vue'
import RelationsStep from './steps/RelationsStep.vue'
import SortingStep from './steps/SortingStep.vue'
import SummaryStep from './steps/SummaryStep.vue'
import WritingStep from './steps/WritingStep.vue'

/** The component of each learning step; it takes `StepProps`. */
export const stepViews: Record<StepKind, Component> = {
  [stepKinds.preview]: PreviewStep,
  [stepKinds.learn]: LearnStep,
  [stepKinds.review]: ChoiceStep,
  [stepKinds.test]: ChoiceStep,
  [stepKinds.readAloud]: ReadAloudStep,
  [stepKinds.copy]: WritingStep,
  [stepKinds.dictation]: WritingStep,
  [stepKinds.fillIn]: FillInStep,
  [stepKinds.sorting]: SortingStep,
  [stepKinds.relations]: RelationsStep,
  [stepKinds.summary]: SummaryStep,
}
