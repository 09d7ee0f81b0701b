// The description of a sheet that the server lays out: its names and their order are the server's.

export interface PaperDataModel {
  GenerationDateTime: string;
  /**
   * The stored session date, or the same ISO text as GenerationDateTime when there is none.
   */
  DateOfSessionGeneratedFrom: string;
  ProviderName: string | null;
  LearnerInitials: string;
  DttTargets: PaperTargetGroup[];
  PromptTargets: PaperPromptTarget[];
  TaskAnalysisTargets: PaperTargetGroup[];
  SkillCountTargets: PaperCountTarget[];
  Behaviors: PaperBehavior[];
}

export interface PaperTargetGroup {
  DomainName: string;
  SubDomainName: string;
  GoalName: string;
  GoalTarget: {
    DiscriminativeStimulus: string;
    ExpectedTrials: number | null;
    MinimumTrials: number | null;
    /**
     * Numeric codes, not places in the sheet's order: an Active target of high priority has
     * GoalStatus 3 and GoalPriority 935000000.
     */
    GoalPriority: number;
    GoalStatus: number;
    Instructions: string;
    Name: string;
    RequiredMaterials: string;
    /**
     * Filled for task analyses only; trial targets carry an empty array.
     */
    Steps: { Name: string }[];
  };
}

export interface PaperCountTarget {
  TargetStatusAndPriority: { Status: number; Priority: number };
  TargetBreadcrumb: { Domain: string; Subdomain: string; GoalName: string; TargetName: string };
  Instructions: string | null;
}

export interface PaperPromptTarget {
  TargetStatusAndPriority: PaperCountTarget['TargetStatusAndPriority'];
  TargetBreadcrumb: PaperCountTarget['TargetBreadcrumb'];
  /**
   * Null is passed on as it is here and in the two texts below, whereas GoalTarget holds an empty
   * string for a missing text.
   */
  DiscriminativeStimulus: string | null;
  Instructions: string | null;
  RequiredMaterials: string | null;
  ExpectedTrials: number | null;
  MinimumTrials: number | null;
}

export interface PaperBehavior {
  BehaviorName: string;
  CategoryName: string;
  Topography: string;
}
